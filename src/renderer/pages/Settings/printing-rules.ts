import type { Configuration } from '@shared/channels/ai';

export type ReceiptPrinting = 'none' | 'delivery' | 'all';

export interface PrintingRules {
  /** Which orders print their receipt by themselves. */
  receipts: ReceiptPrinting;
  deliveryCopies: number;
  kitchen: boolean;
}

/** The quick switch of the layout stores the first one as a boolean. */
export function readPrintingRules(config: Configuration): PrintingRules {
  const receipts = config.global_auto_print;
  const copies = Math.trunc(Number(config.global_delivery_print_copies));
  return {
    receipts: isOn(receipts) || receipts === 'all' ? 'all' : receipts === 'delivery' ? 'delivery' : 'none',
    deliveryCopies: copies > 0 ? copies : 1,
    kitchen: isOn(config.global_auto_print_kitchen),
  };
}

const isOn = (value: unknown): boolean => value === true || value === 'true';
