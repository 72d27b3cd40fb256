import type { LucideIcon } from 'lucide-react';

export const Empty = ({ icon: Icon, title, text }: { icon: LucideIcon; title: string; text?: string }) => (
  <div className="px-6 py-16 text-center">
    <Icon aria-hidden className="text-brand mx-auto mb-4 size-12" />
    <p className="text-lg font-bold">{title}</p>
    <p className="text-muted">{text}</p>
  </div>
);
