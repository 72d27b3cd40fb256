/*
 * Turns a finished income statement into one HTML page with its styles embedded. `statementPage`
 * takes all sums from its input and calculates only each line's share of its table's total. It
 * places three cards, the two tables built by `section` and the net result in a fixed frame.
 * Category names pass through `escaped` before they enter the markup.
 */
import type { StatementLine } from '@shared/channels/financial';
import type { statementExport } from '@shared/schemas/finance';
import { formatDay } from '@shared/utils/dates';
import { formatMoney } from '@shared/utils/money';
import type { z } from 'zod';

interface Section {
  heading: string;
  colour: string;
  lines: Pick<StatementLine, 'name' | 'total'>[];
  total: number;
  totalLabel: string;
  /**
   * Shown in place of the rows when `lines` is empty.
   */
  none: string;
}

const GREEN = '#16a34a';
const RED = '#dc2626';

/** Returns the income statement as a complete HTML page, which staff can print from the browser. */
export function statementPage(
  { dreData, startDate, endDate, totalReceivables, totalPayables, netBalance }: z.output<typeof statementExport>,
  now = new Date(),
): string {
  // A missing date becomes a dash, so a statement from January 1, 2024 without an end reads
  // "01/01/2024 a -".
  const [start, end] = [startDate, endDate].map((day) => (day ? formatDay(day) : '-'));
  const period = `${start} a ${end}`;
  // A result of exactly 0 counts as positive and is green.
  const result = netBalance >= 0 ? GREEN : RED;
  // The tables use the totals in `dreData`, the cards the separate receivables and payables.
  // `statementOf` counts an entry without a net amount at its gross amount, but `balanceOf`
  // doesn't, so a card and its table can show different sums.
  const revenues = section({
    heading: '↓ Receitas Operacionais',
    colour: GREEN,
    lines: dreData.revenues,
    total: dreData.totalRevenues,
    totalLabel: 'TOTAL RECEITAS',
    none: 'Nenhuma receita no período',
  });
  const expenses = section({
    heading: '↑ Custos e Despesas',
    colour: RED,
    lines: dreData.expenses,
    total: dreData.totalExpenses,
    totalLabel: 'TOTAL DESPESAS',
    none: 'Nenhuma despesa no período',
  });
  return `<!doctype html>
<html lang="pt-BR">
<head>
<meta charset="UTF-8">
<title>DRE — ${period}</title>
<style>${STYLE}</style>
</head>
<body>
<header>
  <div><h1>DRE — Demonstrativo de Resultado</h1><p>Consolidado por Categoria</p></div>
  <div class="period"><p>Período</p><strong>${period}</strong></div>
</header>
<div class="cards">
  ${card('Total Receitas', totalReceivables, GREEN)}
  ${card('Total Despesas', totalPayables, RED)}
  ${card('Resultado Líquido', netBalance, result, 'dark')}
</div>
<main>${revenues}${expenses}</main>
<div class="result" style="color:${result}"><span>RESULTADO LÍQUIDO DO EXERCÍCIO</span><strong>${formatMoney(netBalance)}</strong></div>
<footer>Gerado por ZarnFood em ${now.toLocaleString('pt-BR')} • Imprima este documento (Ctrl+P) para salvar como PDF</footer>
</body>
</html>
`;
}

const card = (label: string, amount: number, colour: string, tone = '') =>
  `<div class="card ${tone}"><p>${label}</p><strong style="color:${colour}">${formatMoney(amount)}</strong></div>`;

function section({ heading, colour, lines, total, totalLabel, none }: Section): string {
  // The colour also selects the layout: in the red table each amount is coloured, in the green one
  // only the heading and the total are.
  const amountColour = colour === RED ? ` style="color:${RED}"` : '';
  const rows = lines.map(
    (line) =>
      `<tr><td>${escaped(line.name)}</td><td${amountColour}>${formatMoney(line.total)}</td><td>${share(line.total, total)}</td></tr>`,
  );
  return `<section>
  <h2 style="color:${colour}">${heading}</h2>
  <table>
    <thead><tr><th>Categoria</th><th>Valor</th><th>% do total</th></tr></thead>
    <tbody>${rows.join('') || `<tr><td colspan="3" class="none">${none}</td></tr>`}</tbody>
    <tfoot><tr><td>${totalLabel}</td><td style="color:${colour}">${formatMoney(total)}</td><td></td></tr></tfoot>
  </table>
</section>`;
}

/**
 * A total of 0 would lead to a division by zero, so the share is then 0%. Each share is rounded
 * separately: 25 of 200 gives 12.5%, while three equal lines give 33.3% each and add up to 99.9%.
 */
const share = (part: number, whole: number): string => (whole > 0 ? `${((part / whole) * 100).toFixed(1)}%` : '0%');

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };
/**
 * Replaces all characters in a single pass, so the ampersands of inserted entities aren't escaped
 * again. The pattern and the keys of `ENTITIES` must list the same characters, otherwise the
 * lookup would insert "undefined".
 */
const escaped = (text: string): string => text.replace(/[&<>"']/g, (character) => ENTITIES[character]!);

/**
 * The order of the rules matters where selectors are equally specific. `.dark` must follow `.card`
 * to replace its white background, and the later `h2` rule raises the shared 12px to 14px.
 * `print-color-adjust` asks the browser to keep the backgrounds on paper.
 */
const STYLE = `
  * { box-sizing: border-box; margin: 0; print-color-adjust: exact; -webkit-print-color-adjust: exact; }
  body { max-width: 1100px; margin: 0 auto; padding: 32px; background: #f1f5f9; color: #1e293b; font: 14px system-ui, sans-serif; }
  header, .result { display: flex; justify-content: space-between; align-items: center; padding: 24px 28px; border-radius: 12px; background: #0f172a; color: #fff; }
  h1 { font-size: 22px; }
  header p { margin-top: 4px; color: #cbd5e1; }
  .period { text-align: right; }
  .period strong { font-size: 18px; }
  .cards, main { display: grid; gap: 20px; margin: 20px 0; }
  .cards { grid-template-columns: repeat(3, 1fr); }
  main { grid-template-columns: repeat(2, 1fr); align-items: start; }
  .card, section { padding: 20px; border-radius: 12px; background: #fff; border: 1px solid #e2e8f0; }
  .card p, h2, th { text-transform: uppercase; font-size: 12px; letter-spacing: .04em; }
  .card p, th { color: #64748b; }
  .card strong { display: block; margin-top: 6px; font-size: 24px; }
  .dark { background: #0f172a; }
  .dark p { color: #cbd5e1; }
  h2 { margin-bottom: 12px; font-size: 14px; }
  table { width: 100%; border-collapse: collapse; }
  th, td { padding: 8px 4px; text-align: right; border-bottom: 1px solid #e2e8f0; font-variant-numeric: tabular-nums; }
  th:first-child, td:first-child { text-align: left; overflow-wrap: anywhere; }
  td.none { text-align: center; color: #64748b; }
  tfoot td { border: 0; font-weight: 700; }
  .result { font-size: 18px; }
  .result strong { font-size: 24px; }
  footer { margin-top: 20px; text-align: center; font-size: 11px; color: #64748b; }
  @media print { body { padding: 0; background: none; } @page { margin: 12mm; } }
`;
