import { cn } from '@renderer/lib/cn';
import { Inbox, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

export interface EmptyStateProps {
  title: string;
  /** Says what will be listed in this place, or how to add the first entry. */
  description?: ReactNode;
  icon?: LucideIcon;
  /** A Button that adds the first entry. */
  action?: ReactNode;
  className?: string;
}

export function EmptyState({ title, description, icon: Icon = Inbox, action, className }: EmptyStateProps) {
  return (
    <div className={cn('flex flex-col items-center justify-center gap-1 px-6 py-12 text-center', className)}>
      <span className="bg-brand/10 text-brand mb-3 flex size-16 items-center justify-center rounded-full">
        <Icon aria-hidden className="size-7" />
      </span>
      <p className="text-lg font-bold">{title}</p>
      {description && <p className="text-muted max-w-md text-balance">{description}</p>}
      {action && <div className="mt-4">{action}</div>}
    </div>
  );
}
