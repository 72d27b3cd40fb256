import { Refusal } from '@main/utils/errors';
import type { InvoiceIssuer, NFeFinancials, NFeItem } from '@shared/channels/purchase';
import { isRecord } from '@shared/utils/json';
import { sumMoney } from '@shared/utils/money';
import { XMLParser } from 'fast-xml-parser';

export interface Invoice {
  invoiceKey: string;
  invoiceNumber: string;
  invoiceSeries: string;
  invoiceDate: string;
  supplier: InvoiceIssuer;
  financials: NFeFinancials;
  items: NFeItem[];
}

/** The longest invoice that is read, in characters. The tax office's own limit is a tenth of this. */
const LARGEST_INVOICE = 5_000_000;

/** An invoice with a larger quantity or amount is refused, because such a value can only be an error. */
const LARGEST_VALUE = 1_000_000_000;

const NOT_AN_INVOICE = 'Este arquivo não é uma nota fiscal eletrônica (NF-e). Escolha outro.';

const parser = new XMLParser({
  ignoreAttributes: false,
  attributeNamePrefix: '@',
  removeNSPrefix: true,
  // Don't turn texts into numbers: the product code "00123" would become 123.
  parseTagValue: false,
  isArray: (name) => name === 'det',
  htmlEntities: true,
  // Removes the parser's limits, because long invoices have thousands of entities such as "&amp;". This is safe:
  // `parse` refuses files that declare their own entities, which could fill the memory.
  processEntities: { maxTotalExpansions: Infinity, maxExpandedLength: Infinity },
});

/** Reads a supplier's electronic invoice (NF-e). Throws a `Refusal` if the file isn't a valid one. */
export function readInvoice(xml: string): Invoice {
  const document = parse(xml);
  const invoice = find(document, 'infNFe');
  const lines = find(invoice, 'det');
  if (!Array.isArray(lines)) throw new Refusal(NOT_AN_INVOICE);
  const invoiceDate = textOf(invoice, 'dhEmi') || textOf(invoice, 'dEmi');
  return {
    invoiceKey: readKey(document, invoice),
    invoiceNumber: textOf(invoice, 'nNF'),
    invoiceSeries: textOf(invoice, 'serie'),
    invoiceDate,
    supplier: readIssuer(find(invoice, 'emit')),
    financials: readTotals(invoice, invoiceDate),
    items: lines.map(readLine),
  };
}

function parse(xml: string): unknown {
  if (typeof xml !== 'string' || xml.length > LARGEST_INVOICE) {
    throw new Refusal('O arquivo é grande demais para uma nota fiscal. Escolha outro.');
  }
  // A DOCTYPE can declare entities that let a small file grow until the memory is full. Real invoices have none.
  if (/<!DOCTYPE/i.test(xml)) throw new Refusal(NOT_AN_INVOICE);
  try {
    return parser.parse(xml.trim(), true);
  } catch (error) {
    throw new Refusal('O arquivo XML está incompleto ou danificado. Peça outro ao fornecedor.', { cause: error });
  }
}

/**
 * Returns the invoice's 44-character key. If the file lacks the tax office's receipt with `chNFe`, the key comes from
 * the invoice's id.
 */
function readKey(document: unknown, invoice: unknown): string {
  const id = isRecord(invoice) ? String(invoice['@Id']).replace(/^NFe/, '') : '';
  return [textOf(document, 'chNFe'), id].find((key) => /^[\dA-Z]{44}$/.test(key)) ?? '';
}

function readIssuer(issuer: unknown): InvoiceIssuer {
  const address = find(issuer, 'enderEmit');
  const name = textOf(issuer, 'xNome');
  return {
    cnpj: textOf(issuer, 'CNPJ') || textOf(issuer, 'CPF'),
    name,
    tradeName: textOf(issuer, 'xFant') || name,
    ie: textOf(issuer, 'IE'),
    im: textOf(issuer, 'IM'),
    phone: textOf(address, 'fone'),
    addressStreet: textOf(address, 'xLgr'),
    addressNumber: textOf(address, 'nro'),
    addressComplement: textOf(address, 'xCpl'),
    addressNeighborhood: textOf(address, 'xBairro'),
    addressCity: textOf(address, 'xMun'),
    addressState: textOf(address, 'UF'),
    addressZip: textOf(address, 'CEP'),
  };
}

function readTotals(invoice: unknown, date: string): NFeFinancials {
  const totals = find(invoice, 'ICMSTot');
  // From 2027 on, the invoice's total is read from `vNFTot`, because `vNF` doesn't include the new taxes CBS and IBS.
  const charged = date >= '2027' ? numberOf(invoice, 'vNFTot') : 0;
  const taxes = {
    totalIcms: numberOf(totals, 'vICMS'),
    totalIpi: numberOf(totals, 'vIPI'),
    totalPis: numberOf(totals, 'vPIS'),
    totalCofins: numberOf(totals, 'vCOFINS'),
    totalIss: numberOf(totals, 'vISS'),
  };
  return {
    subtotal: numberOf(totals, 'vProd'),
    discount: numberOf(totals, 'vDesc'),
    shippingCost: numberOf(totals, 'vFrete'),
    otherCosts: numberOf(totals, 'vOutro'),
    totalCost: charged || numberOf(totals, 'vNF'),
    ...taxes,
    totalTaxes: sumMoney(Object.values(taxes)),
  };
}

function readLine(line: unknown): NFeItem {
  const product = find(line, 'prod');
  const taxes = find(line, 'imposto');
  // The values are in an element inside `ICMS`. The name of this element varies, but `numberOf` searches at any depth.
  const icms = find(taxes, 'ICMS');
  const ipi = find(taxes, 'IPI');
  return {
    itemName: textOf(product, 'xProd'),
    itemCode: textOf(product, 'cProd'),
    itemEan: textOf(product, 'cEAN'),
    itemNcm: textOf(product, 'NCM'),
    itemCfop: textOf(product, 'CFOP'),
    quantityOrdered: numberOf(product, 'qCom'),
    // In a valid invoice, the name of a unit has at most 6 letters. Longer names are cut.
    unit: textOf(product, 'uCom').slice(0, 6),
    unitCost: numberOf(product, 'vUnCom'),
    totalCost: numberOf(product, 'vProd'),
    icmsBase: numberOf(icms, 'vBC'),
    icmsValue: numberOf(icms, 'vICMS'),
    icmsRate: numberOf(icms, 'pICMS'),
    icmsStBase: numberOf(icms, 'vBCST'),
    icmsStValue: numberOf(icms, 'vICMSST'),
    ipiValue: numberOf(ipi, 'vIPI'),
    ipiRate: numberOf(ipi, 'pIPI'),
    pisValue: numberOf(find(taxes, 'PIS'), 'vPIS'),
    cofinsValue: numberOf(find(taxes, 'COFINS'), 'vCOFINS'),
  };
}

/** Finds the first element with this name inside another element, at any depth. */
function find(within: unknown, name: string): unknown {
  if (typeof within !== 'object' || within === null) return undefined;
  if (Object.hasOwn(within, name)) return (within as Record<string, unknown>)[name];
  for (const inner of Object.values(within)) {
    const found = find(inner, name);
    if (found !== undefined) return found;
  }
  return undefined;
}

function textOf(within: unknown, name: string): string {
  const found = find(within, name);
  const text = isRecord(found) ? found['#text'] : found;
  return typeof text === 'string' ? text.replace(/\s+/g, ' ').trim() : '';
}

function numberOf(within: unknown, name: string): number {
  const text = textOf(within, name);
  if (text !== '' && !(/^\d+(\.\d+)?$/.test(text) && Number(text) <= LARGEST_VALUE)) {
    throw new Refusal(
      `A nota traz um valor que não pode ser lido: ${name} "${text}". Peça outro arquivo ao fornecedor.`,
    );
  }
  return Number(text);
}
