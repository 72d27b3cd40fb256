import { Tabs as Base } from '@base-ui/react/tabs';
import { cn } from '@renderer/lib/cn';
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

export interface Tab<Value extends string> {
  value: Value;
  label: string;
  icon?: LucideIcon;
  /** Shown after the label: a count or a small icon. */
  badge?: ReactNode;
}

export interface TabsProps<Value extends string> {
  tabs: readonly Tab<Value>[];
  value: Value;
  onChange: (value: Value) => void;
  /** The tab list's name for screen readers, such as "Configurações". */
  label: string;
  /** `vertical` puts the tabs on the left, for long lists such as the settings. On phones they are always on top. */
  orientation?: 'horizontal' | 'vertical';
  children: ReactNode;
  className?: string;
}

export function Tabs<Value extends string>({
  tabs,
  value,
  onChange,
  label,
  orientation = 'horizontal',
  children,
  className,
}: TabsProps<Value>) {
  const vertical = orientation === 'vertical';
  return (
    <Base.Root
      value={value}
      onValueChange={(next) => onChange(next as Value)}
      orientation={orientation}
      className={cn('flex min-w-0 flex-col gap-5', vertical && 'md:flex-row md:gap-8', className)}
    >
      <Base.List
        aria-label={label}
        activateOnFocus={!vertical}
        className={cn(
          'relative flex shrink-0 overflow-x-auto border-b border-line',
          vertical && 'md:w-60 md:flex-col md:gap-1 md:overflow-visible md:border-0',
        )}
      >
        {tabs.map(({ icon: Icon, ...tab }) => (
          <Base.Tab
            key={tab.value}
            value={tab.value}
            className={cn(
              'flex h-12 shrink-0 items-center gap-2 border-b-3 border-transparent px-4 font-semibold whitespace-nowrap text-muted transition-colors select-none hover:text-ink focus-visible:-outline-offset-3 data-active:border-brand data-active:text-brand',
              vertical &&
                'md:h-11 md:rounded-md md:border-0 md:px-3 md:hover:bg-ink/6 md:data-active:bg-brand/10 md:data-active:hover:bg-brand/10',
            )}
          >
            {Icon && <Icon aria-hidden className="size-5 shrink-0" />}
            {tab.label}
            {tab.badge}
          </Base.Tab>
        ))}
      </Base.List>
      <Base.Panel key={value} value={value} className="min-h-0 min-w-0 flex-1 outline-none">
        {children}
      </Base.Panel>
    </Base.Root>
  );
}
