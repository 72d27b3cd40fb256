import { z } from 'zod';

import { flag, number, reais, recordId, text, wholeNumber } from './fields';

const NO_TABLE = 'Dados da mesa ausentes';

const millimetres = number('Largura do papel').or(text('Largura do papel'));
const lines = number('Linhas antes do corte').or(text('Linhas antes do corte'));

export const printerConfig = z
  .object({
    /** A serial port, such as "COM3", or the printer's name in Windows. */
    portPath: text('Porta'),
    /** The speed of the serial port. 9600 if it is missing. */
    baudRate: wholeNumber('Velocidade').min(1, 'Velocidade: valor inválido').or(text('Velocidade')),
    type: text('Tipo'),
    characterSet: text('Conjunto de caracteres'),
    /** True if ZarnFood connects to this printer at every start of the program. */
    enabled: flag('Ligada'),
    /** The paper's width in millimetres: 58 or 80. Any other value counts as 80. */
    width: millimetres,
    /** How many empty lines are printed before the paper is cut. 3 if it is missing. */
    linesToSkip: lines,
    /** Not used: `autoPrintCounter` and the setting `global_auto_print` decide which receipts print automatically. */
    autoPrint: flag('Imprimir sozinha'),
    /** True if receipts of counter sales print automatically. If it is missing, `global_auto_print` decides. */
    autoPrintCounter: flag('Imprimir vendas do balcão'),
  })
  .partial();

const units = number('Quantidade').min(0, 'Quantidade: não pode ser negativa');

/** A request to print a table's bill: the table's number and its unpaid orders. */
export const tableBillRequest = z.object({
  tableNumber: z.int(NO_TABLE).positive(NO_TABLE),
  orders: z.array(
    z.object({
      discount: reais('Desconto').default(0),
      serviceFee: reais('Taxa de serviço').default(0),
      items: z.array(
        z.object({
          productId: recordId.nullable().default(null),
          productName: text('Nome do produto'),
          unitPrice: reais('Preço'),
          quantity: units,
          paidQuantity: units.default(0),
          cancelledQuantity: units.default(0),
          extras: z
            .array(
              z.object({
                extraName: text('Nome do adicional'),
                extraPrice: reais('Preço do adicional').default(0),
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
