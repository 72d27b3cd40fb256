import { z } from 'zod';

import { cents, flag, number, recordId, text, wholeNumber } from './fields';

const NO_TABLE = 'Dados da mesa ausentes';

const millimetres = number('Largura do papel').or(text('Largura do papel'));
const lines = number('Linhas antes do corte').or(text('Linhas antes do corte'));

/** What is kept of a printer; every field may still be missing. */
export const printerConfig = z
  .object({
    /** A serial port's path or the name of a printer in Windows. */
    portPath: text('Porta'),
    /** 9600 when absent. */
    baudRate: wholeNumber('Velocidade').min(1, 'Velocidade: valor inválido').or(text('Velocidade')),
    type: text('Tipo'),
    characterSet: text('Conjunto de caracteres'),
    /** Connect it again when the program starts. */
    enabled: flag('Ligada'),
    /** The paper's, in millimetres: 80 unless it is 58. */
    width: millimetres,
    /** Blank lines before the cut; 3 when absent. */
    linesToSkip: lines,
    autoPrint: flag('Imprimir sozinha'),
    /** When present, it alone decides whether a counter sale's receipt prints by itself. */
    autoPrintCounter: flag('Imprimir vendas do balcão'),
  })
  .partial();

const units = number('Quantidade').min(0, 'Quantidade: não pode ser negativa');

/** Open orders as a table's bill reads them. Amounts that aren't given are 0. */
export const tableBillRequest = z.object({
  tableNumber: z.int(NO_TABLE).positive(NO_TABLE),
  orders: z.array(
    z.object({
      discount: cents('Desconto').default(0),
      serviceFee: cents('Taxa de serviço').default(0),
      items: z.array(
        z.object({
          productId: recordId.nullable().default(null),
          productName: text('Nome do produto'),
          unitPrice: cents('Preço'),
          quantity: units,
          paidQuantity: units.default(0),
          cancelledQuantity: units.default(0),
          extras: z
            .array(
              z.object({
                extraName: text('Nome do adicional'),
                extraPrice: cents('Preço do adicional').default(0),
                quantity: units,
              }),
            )
            .default([]),
        }),
      ),
    }),
    NO_TABLE,
  ),
});

export type PrinterConfig = z.input<typeof printerConfig>;
export type BillOrder = z.output<typeof tableBillRequest>['orders'][number];
