import { Spinner } from '@renderer/ui';
import type { ReactNode } from 'react';

export function Searching({ children }: { children: ReactNode }) {
  return (
    <p className="text-muted flex items-center justify-center gap-2 py-12">
      <Spinner />
      {children}
    </p>
  );
}
