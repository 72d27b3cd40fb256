import type { CashCategory } from '@shared/channels/cash';
import type { BalanceTotals, IncomeStatement, StatementLine } from '@shared/channels/financial';
import type { FinancialRecord } from '@shared/types/records';
import { roundToCents, sumMoney } from '@shared/utils/money';

/** The sums of all income, or of all expenses, in one category. */
export interface EntrySum {
  type: FinancialRecord['type'];
  categoryId: number | null;
  /** The sum of the amounts after the marketplaces' fees. */
  net: number;
  /** Like `net`, but an entry whose net amount is 0 or missing is counted with its gross amount. */
  netOrGross: number;
}

export function statementOf(sums: EntrySum[], categories: CashCategory[]): IncomeStatement {
  const lineOf = (id: number, name: string, belongs: (sum: EntrySum) => boolean): StatementLine => ({
    id,
    name,
    total: sumMoney(sums.filter(belongs).map(({ netOrGross }) => netOrGross)),
  });
  const linesOf = (isSide: (category: CashCategory) => boolean, type: EntrySum['type'], others: string) =>
    [
      ...categories.filter(isSide).map(({ id, name }) => lineOf(id, name, ({ categoryId }) => categoryId === id)),
      lineOf(0, others, (sum) => sum.categoryId === null && sum.type === type),
    ].filter(({ total }) => total !== 0);

  const revenues = linesOf(({ type }) => type === 'revenue', 'receivable', 'Outras Receitas');
  const expenses = linesOf(({ type }) => type !== 'revenue', 'payable', 'Outras Despesas');
  return { revenues, expenses, totalRevenues: totalOf(revenues), totalExpenses: totalOf(expenses) };
}

const totalOf = (lines: StatementLine[]): number => sumMoney(lines.map(({ total }) => total));

export function balanceOf(sums: EntrySum[]): BalanceTotals {
  const netOf = (wanted: EntrySum['type']) =>
    sumMoney(sums.filter(({ type }) => type === wanted).map(({ net }) => net));
  const totalReceivables = netOf('receivable');
  const totalPayables = netOf('payable');
  return { totalReceivables, totalPayables, netBalance: roundToCents(totalReceivables - totalPayables) };
}
