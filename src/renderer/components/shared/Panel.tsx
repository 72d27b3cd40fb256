import { cn } from '@renderer/lib/cn';
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

interface PanelProps {
  title: string;
  description: ReactNode;
  icon?: LucideIcon;
  /** Shown instead of the icon. */
  picture?: ReactNode;
  tone?: 'neutral' | 'success';
  children?: ReactNode;
}

/**
 * A box with a status, such as "WhatsApp is connected". It has a minimum height, so that a new text doesn't resize it.
 */
export function Panel({ title, description, icon: Icon, picture, tone = 'neutral', children }: PanelProps) {
  return (
    <div
      className={cn(
        'flex min-h-84 flex-col items-center justify-center rounded-xl border p-6 text-center',
        tone === 'success' ? 'tint-success tinted' : 'border-line bg-canvas',
      )}
    >
      {picture ??
        (Icon && (
          <span
            className={cn(
              'flex size-18 items-center justify-center rounded-full',
              tone === 'success' ? 'bg-success text-on-brand' : 'bg-brand/10 text-brand',
            )}
          >
            <Icon aria-hidden className="size-9" />
          </span>
        ))}
      <p className="mt-5 text-xl font-bold">{title}</p>
      <p className={cn('mt-1.5 max-w-md text-pretty', tone === 'neutral' && 'text-muted')}>{description}</p>
      {children && <div className="mt-5 flex flex-wrap justify-center gap-3">{children}</div>}
    </div>
  );
}
