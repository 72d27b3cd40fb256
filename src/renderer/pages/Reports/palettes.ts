/** Colours for parts of a chart that have no fixed colour. After the last one, they repeat. */
export const REPORT_CHART_COLORS = ['#8b5cf6', '#3b82f6', '#f59e0b', '#ef4444', '#10b981', '#6366f1'] as const;

export const chartColor = (position: number): string => REPORT_CHART_COLORS[position % REPORT_CHART_COLORS.length]!;

export const REPORT_SOURCE_COLORS: Readonly<Record<string, string>> = {
  whatsapp: '#22c55e',
  ifood: '#df0f1a',
  counter: '#3b82f6',
  manual: '#94a3b8',
};
