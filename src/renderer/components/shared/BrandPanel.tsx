import mark from '@renderer/assets/mark.svg';
import { cn } from '@renderer/lib/cn';
import type { ReactNode } from 'react';

interface BrandPanelProps {
  /** A line below the name "ZarnFood". */
  caption?: string;
  className?: string;
  children: ReactNode;
}

/** The coloured panel beside the forms of the sign-in page and the setup wizard. */
export function BrandPanel({ caption, className, children }: BrandPanelProps) {
  return (
    <div
      className={cn(
        'from-brand to-brand-strong text-on-brand relative flex flex-col overflow-hidden bg-linear-160 p-8',
        className,
      )}
    >
      <img
        src={mark}
        alt=""
        className="pointer-events-none absolute -right-24 -bottom-28 size-96 rotate-12 opacity-10 grayscale"
      />
      <div className="flex items-center gap-3">
        <img src={mark} alt="" className="ring-on-brand/25 size-12 rounded-lg ring-2" />
        <div>
          <p className="text-xl font-extrabold tracking-tight">
            Zarn<span className="text-amber">Food</span>
          </p>
          {caption && <p className="text-sm font-medium">{caption}</p>}
        </div>
      </div>
      {children}
    </div>
  );
}
