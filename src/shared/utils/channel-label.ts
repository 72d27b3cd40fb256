const LABELS: Readonly<Record<string, string>> = {
  whatsapp: 'WhatsApp',
  ifood: 'iFood',
  counter: 'Balcão',
  manual: 'Manual',
  cardapio: 'Cardápio Digital',
};

/** What people call the channel that an order came by. */
export const channelLabel = (source: string): string => LABELS[source] ?? source;
