import { Button, type ButtonProps } from '@renderer/ui';

/** The one button that saves a whole tab. On a large screen it stays in reach wherever the form is scrolled to. */
export function SaveBar(button: ButtonProps) {
  return (
    <div className="bg-canvas lg:border-line mt-5 flex justify-end lg:sticky lg:-bottom-6 lg:z-10 lg:-mb-6 lg:border-t lg:pt-3 lg:pb-4">
      <Button variant="primary" size="lg" className="max-sm:w-full max-sm:px-3 max-sm:text-base" {...button} />
    </div>
  );
}
