import { Badge, type BadgeProps, EmptyState, Metric } from '@renderer/ui';
import type { LucideIcon } from 'lucide-react';

interface StatCardProps {
  title: string;
  /** The value as it should be shown, such as "R$ 12,00". */
  value: string | number;
  icon: LucideIcon;
  description?: string;
  /** The change since yesterday in per cent. Hidden if it is 0 or undefined. */
  trend?: number;
  color?: keyof typeof TONES;
}

const TONES = {
  primary: 'brand',
  green: 'success',
  amber: 'warning',
  blue: 'info',
  purple: 'delivering',
} as const satisfies Record<string, BadgeProps['tone']>;

export function StatCard({ title, value, icon, description, trend, color = 'primary' }: StatCardProps) {
  const badge = trend ? (
    <Badge tone={trend > 0 ? 'success' : 'danger'}>
      {trend > 0 ? '↑' : '↓'} {Math.abs(trend)}%
    </Badge>
  ) : undefined;
  return <Metric label={title} value={value} icon={icon} hint={description} tone={TONES[color]} badge={badge} />;
}

export const NothingToReport = ({ icon, text }: { icon: LucideIcon; text: string }) => (
  <EmptyState icon={icon} title={text} className="border-line bg-surface rounded-lg border" />
);

/** A small bar that shows a percentage. The number itself must stand beside it, as screen readers skip the bar. */
export const Share = ({ percent, color = 'bg-brand' }: { percent: number; color?: string }) => (
  <span aria-hidden className="bg-ink/10 inline-block h-2 w-20 overflow-hidden rounded-full align-middle">
    <span className={`block h-full rounded-full ${color}`} style={{ width: `${Math.min(100, percent)}%` }} />
  </span>
);
