const LABELS: Readonly<Record<string, string>> = {
  whatsapp: 'WhatsApp',
  ifood: 'iFood',
  counter: 'Balcão',
  manual: 'Manual',
  cardapio: 'Cardápio Digital',
};

/** The name that the screens show for an order's channel. */
export const channelLabel = (source: string): string => LABELS[source] ?? source;
