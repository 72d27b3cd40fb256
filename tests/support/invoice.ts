interface InvoiceLine {
  code: string;
  name: string;
  quantity: number;
  /** The price of one unit. It may have more than two decimals, as on some suppliers' invoices. */
  cost: number;
  barcode?: string;
  unit?: string;
}

interface Invoice {
  lines: InvoiceLine[];
  number?: number;
  cnpj?: string;
  date?: string;
  /** The amount to pay, if taxes are added to the sum of the lines. */
  charged?: number;
}

/** A supplier's electronic invoice (NF-e) as XML, with 18 % of the tax ICMS on every line. */
export function invoiceXml({
  lines,
  number = 123,
  cnpj = '12345678000195',
  date = '2026-12-20T10:00:00-03:00',
  charged,
}: Invoice): string {
  const key = `3526${cnpj}55001${String(number).padStart(21, '0')}`;
  const total = lines.reduce((sum, { quantity, cost }) => sum + quantity * cost, 0);
  const details = lines.map(
    ({ code, name, quantity, cost, barcode = 'SEM GTIN', unit = 'KG' }, index) => `<det nItem="${index + 1}">
      <prod><cProd>${code}</cProd><cEAN>${barcode}</cEAN><xProd>${name}</xProd><NCM>10063021</NCM><CFOP>5102</CFOP>
        <uCom>${unit}</uCom><qCom>${quantity.toFixed(4)}</qCom><vUnCom>${cost.toFixed(10)}</vUnCom>
        <vProd>${(quantity * cost).toFixed(2)}</vProd></prod>
      <imposto><ICMS><ICMS00><vBC>${(quantity * cost).toFixed(2)}</vBC><pICMS>18.00</pICMS>
        <vICMS>${(quantity * cost * 0.18).toFixed(2)}</vICMS></ICMS00></ICMS>
        <PIS><PISAliq><vBC>1.00</vBC><vPIS>0.65</vPIS></PISAliq></PIS></imposto></det>`,
  );
  return `<?xml version="1.0" encoding="UTF-8"?>
<nfeProc xmlns="http://www.portalfiscal.inf.br/nfe" versao="4.00"><NFe><infNFe versao="4.00" Id="NFe${key}">
  <ide><serie>1</serie><nNF>${number}</nNF><dhEmi>${date}</dhEmi></ide>
  <emit><CNPJ>${cnpj}</CNPJ><xNome>Atacado P&amp;B Ltda</xNome>
    <enderEmit><xLgr>Rua do Porto</xLgr><nro>10</nro><xMun>Santos</xMun><UF>SP</UF></enderEmit><IE>110042</IE></emit>
  ${details.join('\n  ')}
  <total><ICMSTot><vICMS>${(total * 0.18).toFixed(2)}</vICMS><vProd>${total.toFixed(2)}</vProd><vPIS>0.65</vPIS>
    <vNF>${total.toFixed(2)}</vNF></ICMSTot>${charged === undefined ? '' : `<vNFTot>${charged.toFixed(2)}</vNFTot>`}</total>
</infNFe></NFe></nfeProc>`;
}
