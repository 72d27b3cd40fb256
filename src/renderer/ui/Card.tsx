import { cn } from '@renderer/lib/cn';
import type { ReactNode } from 'react';

export interface CardProps {
  title?: ReactNode;
  description?: ReactNode;
  /** Buttons beside the title. */
  actions?: ReactNode;
  /** Removes the padding around the content, so that a list, a table or a chart reaches the card's edges. */
  flush?: boolean;
  className?: string;
  children?: ReactNode;
}

export function Card({ title, description, actions, flush, className, children }: CardProps) {
  const headed = Boolean(title || actions);
  return (
    <section className={cn('min-w-0 rounded-lg border border-line bg-surface', flush && 'overflow-hidden', className)}>
      {headed && (
        <header className={cn('flex flex-wrap gap-x-3 gap-y-5 px-5 pt-4', flush && 'border-b border-line pb-4')}>
          <div className="min-w-0 flex-1 basis-52">
            {title && <h2 className="text-lg font-bold">{title}</h2>}
            {description && <p className="text-muted text-sm">{description}</p>}
          </div>
          {/* The negative margin keeps the buttons from making the header taller. */}
          {actions && <div className="-my-2.5 flex min-h-11 flex-wrap items-center gap-2 self-start">{actions}</div>}
        </header>
      )}
      <div className={cn(!flush && 'p-5', !flush && headed && 'pt-4')}>{children}</div>
    </section>
  );
}
