/*
 * Draws one link of the sidebar, with its icon, label and optional badge. When collapsed, it hides
 * the label visually but keeps it for screen readers, and a tooltip shows it instead.
 */
import { cn } from '@renderer/lib/cn';
import { Tooltip } from '@renderer/ui';
import type { LucideIcon } from 'lucide-react';
import { Link, useLocation } from 'react-router';

export interface NavItemProps {
  icon: LucideIcon;
  label: string;
  href: string;
  /** A count or a short text beside the label. A count of 0 isn't shown. */
  badge?: number | string;
  isExpanded: boolean;
  /** Makes the icon pulse, for something urgent such as a guest who calls a waiter. */
  pulse?: boolean;
  /**
   * Has no effect while `pulse` is false.
   */
  pulseColor?: 'red' | 'green';
  /**
   * Runs in addition to the navigation of the link.
   */
  onClick?: () => void;
}

export function NavItem({
  icon: Icon,
  label,
  href,
  badge,
  isExpanded,
  pulse = false,
  pulseColor = 'red',
  onClick,
}: NavItemProps) {
  // The match is exact: `/orders` highlights the link to `/orders`, but a deeper path such as
  // `/orders/12` wouldn't.
  const isActive = useLocation().pathname === href;
  // `Boolean(badge)` matters because React would print a bare 0. Only numbers are capped, and only
  // when collapsed: 12 becomes "9+", while a text such as "🔔 12" stays whole.
  const link = (
    <Link
      to={href}
      onClick={onClick}
      aria-current={isActive ? 'page' : undefined}
      className={cn(
        'relative flex h-12 items-center rounded-lg font-medium text-muted transition-colors hover:bg-ink/8 hover:text-ink',
        isExpanded ? 'gap-3 px-3.5' : 'w-12 justify-center',
        isActive && 'bg-brand/18 font-bold text-brand hover:bg-brand/18 hover:text-brand',
      )}
    >
      <Icon
        aria-hidden
        className={cn(
          'shrink-0',
          isExpanded ? 'size-5' : 'size-5.5',
          !isExpanded && isActive && 'scale-110',
          pulse && `animate-pulse ${pulseColor === 'red' ? 'text-danger' : 'text-success'}`,
        )}
      />
      <span className={isExpanded ? 'flex-1 truncate' : 'sr-only'}>{label}</span>
      {Boolean(badge) && (
        <span
          className={cn(
            'flex h-5.5 min-w-5.5 items-center justify-center rounded-full bg-amber px-1.5 text-xs font-bold text-on-amber',
            !isExpanded && 'absolute -top-1.5 -right-2 ring-2 ring-surface',
          )}
        >
          {!isExpanded && typeof badge === 'number' && badge > 9 ? '9+' : badge}
        </span>
      )}
    </Link>
  );
  return isExpanded ? (
    link
  ) : (
    <Tooltip label={label} side="right">
      {link}
    </Tooltip>
  );
}
