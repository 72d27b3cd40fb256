import { formatCurrency, useRequest } from '@renderer/lib';
import { Cell, ErrorState, HeadCell, Spinner, TableFrame, TableHead, TableRow } from '@renderer/ui';
import type { FinancialEntry, PayoutLine } from '@shared/channels/financial';
import { IpcChannel } from '@shared/types/ipc.types';
import { sumMoney } from '@shared/utils/money';

/** The details of an entry in the books. For a marketplace's payout, these are its orders and fees. */
export function EntryDetails({ entry: { id, integrationId } }: { entry: FinancialEntry }) {
  const lines = useRequest(IpcChannel.FINANCIAL_GET_RECORD_ITEMS, [{ recordId: id }]);
  return (
    <section>
      <h3 className="mb-3 font-bold">
        {integrationId === 'ifood' ? 'Pedidos que compõem este Lote (Repasse)' : 'Detalhes do Lançamento'}
      </h3>
      {lines.data ? (
        <Lines lines={lines.data.items} />
      ) : lines.error ? (
        <ErrorState message={`Erro ao buscar detalhes: ${lines.error}`} onRetry={lines.reload} className="py-4" />
      ) : (
        <p className="text-muted flex items-center gap-2">
          <Spinner />
          Carregando detalhes...
        </p>
      )}
    </section>
  );
}

const AMOUNTS = [
  { key: 'grossAmount', header: 'Valor Bruto', sign: '' },
  { key: 'commissionFee', header: 'Comissão (iFood)', sign: '-', color: 'text-danger' },
  { key: 'onlinePaymentFee', header: 'Tx. Online', sign: '-', color: 'text-danger' },
  { key: 'anticipationFee', header: 'Tx. Antecip.', sign: '-', color: 'text-warning' },
  { key: 'netAmount', header: 'Líquido Creditado', sign: '', color: 'text-success font-semibold' },
] as const satisfies readonly { key: keyof PayoutLine['item']; header: string; sign: string; color?: string }[];

function Lines({ lines }: { lines: PayoutLine[] }) {
  if (lines.length === 0) return <p className="text-muted">Nenhum detalhe associado a este lançamento.</p>;
  return (
    <TableFrame label="Pedidos do repasse" className="max-h-96">
      <TableHead>
        <HeadCell>Pedido</HeadCell>
        <HeadCell>Cliente</HeadCell>
        {AMOUNTS.map(({ key, header }) => (
          <HeadCell key={key} align="right">
            {header}
          </HeadCell>
        ))}
      </TableHead>
      <tbody>
        {lines.map(({ item, orderExternalId, orderCustomerName }) => (
          <TableRow key={item.id}>
            <Cell className="font-semibold">#{orderExternalId?.slice(0, 8) || item.orderId}</Cell>
            <Cell>{orderCustomerName || '-'}</Cell>
            {AMOUNTS.map(({ key, sign, ...amount }) => (
              <Cell key={key} align="right" className={'color' in amount ? amount.color : undefined}>
                {sign + formatCurrency(item[key])}
              </Cell>
            ))}
          </TableRow>
        ))}
      </tbody>
      <tfoot className="font-bold">
        <TableRow>
          <Cell colSpan={2}>TOTAIS:</Cell>
          {AMOUNTS.map(({ key, sign }) => (
            <Cell key={key} align="right">
              {sign + formatCurrency(sumMoney(lines.map(({ item }) => item[key])))}
            </Cell>
          ))}
        </TableRow>
      </tfoot>
    </TableFrame>
  );
}
