import type { SessionTotals } from '@shared/channels/cash';
import { type CashReportConfig, DEFAULT_CASH_REPORT_CONFIG } from '@shared/schemas/cash';
import type { CashMovement, CashSession, Restaurant } from '@shared/types/records';
import { changesDrawer } from '@shared/utils/payment-methods';

import {
  amountLine,
  BLANK,
  bold,
  centred,
  type Line,
  plain,
  printedShortTime,
  restaurantName,
  separator,
  stripAccents,
  title,
} from './paper';
import { reportChannel, reportPaymentMethod } from './words';

/** The closing report of a cash session, which the cashier signs. */
export function cashReport(
  session: CashSession,
  totals: SessionTotals,
  sections: CashReportConfig,
  restaurant: Restaurant | undefined,
  columns: number,
): Line[] {
  const shown = { ...DEFAULT_CASH_REPORT_CONFIG, ...sections };
  const amount = (label: string, reais: number | null) => amountLine(label, reais ?? 0, columns);
  const rule = separator('-', columns);

  const lines = [
    restaurantName(restaurant),
    title('FECHAMENTO DE CAIXA'),
    rule,
    ...identity(session),
    rule,
    amount('FUNDO INICIAL:', session.initialFloat),
    amount('VENDAS (TOTAL):', totals.totalSales),
  ];
  if (shown.showPaymentMethods && totals.salesByMethod.length > 0) {
    lines.push(rule, plain('VENDAS POR FORMA DE PAGAMENTO:'));
    lines.push(...totals.salesByMethod.map(({ method, total }) => amount(`  ${reportPaymentMethod(method)}:`, total)));
  }
  if (shown.showChannels && totals.salesByChannel.length > 0) {
    lines.push(rule, plain('VENDAS POR CANAL DE PEDIDO:'));
    lines.push(...totals.salesByChannel.map(({ source, total }) => amount(`  ${reportChannel(source)}:`, total)));
  }
  lines.push(rule, amount('ENTRADAS/SUPRIM.:', totals.cashin), amount('SAIDAS/SANGRIAS:', totals.cashouts));
  const cashouts = totals.movements.filter(({ type, cancelled }) => type === 'cashout' && !cancelled);
  if (shown.showExpenses) lines.push(...descriptions(cashouts.filter(changesDrawer), columns));
  if (totals.refunds > 0) {
    lines.push(amount('  CARTAO/PIX/APP:', totals.refunds));
    const refunds = cashouts.filter((movement) => !changesDrawer(movement));
    if (shown.showExpenses) lines.push(...descriptions(refunds, columns));
  }

  lines.push(separator('=', columns), ...operatorsCount(session, totals, columns));
  if (shown.showReconciliation && session.reconciledAt) {
    lines.push(separator('=', columns), ...reconciliation(session, columns));
  }
  return [...lines, rule, BLANK, BLANK, separator('_', columns), centred('Assinatura do Responsavel')];
}

function identity({ id, openedBy, openedAt, closedAt }: CashSession): Line[] {
  const lines = [
    plain(`SESSAO:   #${id}`),
    plain(`OPERADOR: ${stripAccents(openedBy)}`),
    plain(`ABERTURA: ${printedShortTime(openedAt)}`),
  ];
  return closedAt ? [...lines, plain(`FECHADO:  ${printedShortTime(closedAt)}`)] : lines;
}

const descriptions = (cashouts: CashMovement[], columns: number): Line[] =>
  cashouts.map(({ description }) => plain(`  ${(stripAccents(description) || 'Sangria').slice(0, columns - 14)}`));

function operatorsCount(session: CashSession, totals: SessionTotals, columns: number): Line[] {
  const { expectedCash, expectedCard, expectedPix } = totals;
  const countedCash = session.countedCash ?? 0;
  const countedCard = session.countedCard ?? 0;
  const countedPix = session.countedPix ?? 0;
  const difference = countedCash + countedCard + countedPix - (expectedCash + expectedCard + expectedPix);
  return [
    bold('CONFERENCIA DO OPERADOR:'),
    amountLine('  DINHEIRO ESPERADO:', expectedCash, columns),
    amountLine('  CARTAO ESPERADO:', expectedCard, columns),
    amountLine('  PIX ESPERADO:', expectedPix, columns),
    separator('-', columns),
    amountLine('  DIN. INFORMADO:', countedCash, columns),
    amountLine('  CARTAO INFORMADO:', countedCard, columns),
    amountLine('  PIX INFORMADO:', countedPix, columns),
    amountLine('  DIFERENCA (DIN):', countedCash - expectedCash, columns),
    amountLine('  DIFERENCA (CART):', countedCard - expectedCard, columns),
    amountLine('  DIFERENCA (PIX):', countedPix - expectedPix, columns),
    separator('-', columns),
    { ...amountLine('  DIFERENCA TOTAL:', difference, columns), bold: true },
  ];
}

function reconciliation(session: CashSession, columns: number): Line[] {
  const lines = [
    bold('AUDITORIA GERENCIAL:'),
    plain(`  GERENTE: ${stripAccents(session.reconciledBy)}`),
    plain(`  DATA:    ${printedShortTime(session.reconciledAt)}`),
    separator('-', columns),
    amountLine('  DIN. CONFIRMADO:', session.finalCash ?? 0, columns),
    amountLine('  CARTAO CONFIRMD.:', session.finalCard ?? 0, columns),
    amountLine('  PIX CONFIRMADO:', session.finalPix ?? 0, columns),
    { ...amountLine('  DIF. AUDITADA:', session.finalDifference ?? 0, columns), bold: true },
  ];
  const notes = stripAccents(session.finalNotes).slice(0, columns - 6);
  return notes ? [...lines, plain(`  OBS: ${notes}`)] : lines;
}
