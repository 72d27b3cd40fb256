import { Button, type ButtonProps } from '@renderer/ui';
import { Save } from 'lucide-react';

/** The one button that saves a whole tab, in reach wherever its form is scrolled to. */
export function SaveBar(button: ButtonProps) {
  return (
    <div className="bg-canvas/90 sticky bottom-0 z-10 -mx-1 mt-5 flex justify-end px-1 py-3 backdrop-blur-xs">
      <Button variant="primary" size="lg" icon={Save} className="max-sm:w-full" {...button} />
    </div>
  );
}
