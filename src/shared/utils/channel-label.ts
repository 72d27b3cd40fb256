/**
 * Turns an order's source into its display name; unlisted sources are returned unchanged.
 */
const LABELS: Readonly<Record<string, string>> = {
  whatsapp: 'WhatsApp',
  ifood: 'iFood',
  counter: 'Balcão',
  manual: 'Manual',
  cardapio: 'Cardápio Digital',
};

export const channelLabel = (source: string): string => LABELS[source] ?? source;
