/*
 * Shows the head of a parsed invoice: supplier, number and key, totals, and taxes that can be
 * unfolded. All amounts are taken from the invoice as they are, and nothing is added up here. The
 * only state is whether the tax details are open.
 */
import { Button } from '@renderer/ui';
import type { NFeFinancials, ParsedNFe } from '@shared/channels/purchase';
import { formatMoney } from '@shared/utils/money';
import type { ReactNode } from 'react';
import { useState } from 'react';

/**
 * Typed with `keyof NFeFinancials`, so a misspelled name fails to compile. Each name is used both
 * to read the amount and as the React key, so it may appear only once. The order here is the order
 * on screen.
 */
const TAXES: { name: keyof NFeFinancials; label: string }[] = [
  { name: 'totalIcms', label: 'ICMS' },
  { name: 'totalIpi', label: 'IPI' },
  { name: 'totalPis', label: 'PIS' },
  { name: 'totalCofins', label: 'COFINS' },
  { name: 'totalIss', label: 'ISS' },
];

export function InvoiceSummary({ invoice }: { invoice: ParsedNFe }) {
  // The details start closed, and closing them removes the list from the page instead of hiding it
  // with CSS.
  const [showsTaxes, setShowsTaxes] = useState(false);
  // `financials.totalTaxes` is a field of its own, not the sum of the entries in `TAXES`, so
  // adding an entry there changes only the details. A missing series is shown as '0'. The key may
  // be cut off in its block, which is why it is repeated in the `title` attribute.
  const { supplier, financials, invoiceNumber, invoiceSeries, invoiceKey } = invoice;
  return (
    <div className="space-y-3">
      <div className="grid gap-3 md:grid-cols-3">
        <Block title="Emitente (Fornecedor)">
          <p className="font-bold">{supplier.name}</p>
          <p className="text-muted text-sm">
            CNPJ: {supplier.cnpj} | Cidade: {supplier.addressCity}-{supplier.addressState}
          </p>
        </Block>
        <Block title="Nota Fiscal">
          <p className="font-bold">
            Número: {invoiceNumber} | Série: {invoiceSeries || '0'}
          </p>
          <p className="text-muted truncate text-sm" title={invoiceKey}>
            Chave: {invoiceKey}
          </p>
        </Block>
        <Block title="Valores Gerais">
          <p className="text-muted text-sm">Subtotal: {formatMoney(financials.subtotal)}</p>
          <p className="text-success text-lg font-bold">TOTAL NOTA: {formatMoney(financials.totalCost)}</p>
        </Block>
      </div>
      <div className="tint-warning tinted rounded-lg border px-4 py-2">
        <div className="flex flex-wrap items-center justify-between gap-3">
          <p>
            Tributos Encontrados na Nota: <strong>{formatMoney(financials.totalTaxes)}</strong>
          </p>
          <Button variant="ghost" size="sm" aria-expanded={showsTaxes} onClick={() => setShowsTaxes(!showsTaxes)}>
            {showsTaxes ? 'Ocultar Detalhes Fiscais ▲' : 'Ver Detalhes Fiscais (ICMS/IPI/PIS) ▼'}
          </Button>
        </div>
        {showsTaxes && (
          <dl className="my-2 grid grid-cols-2 gap-2 sm:grid-cols-5">
            {TAXES.map(({ name, label }) => (
              <div key={name} className="bg-surface text-ink rounded-md px-3 py-2">
                <dt className="text-muted text-sm">{label}</dt>
                <dd className="font-bold">{formatMoney(financials[name])}</dd>
              </div>
            ))}
          </dl>
        )}
      </div>
    </div>
  );
}

/**
 * `min-w-0` lets the block become narrower than its content inside the grid. Without it, the long
 * invoice key would widen its column instead of being truncated.
 */
const Block = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="bg-sunken min-w-0 rounded-lg px-4 py-3">
    <h3 className="text-muted mb-1 text-sm font-semibold">{title}</h3>
    {children}
  </section>
);
