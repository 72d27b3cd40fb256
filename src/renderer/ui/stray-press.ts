import type { MouseEvent } from 'react';

let lastPressed: { button: Element; name: string | null } | undefined;

/**
 * Whether the second press of a double click fell on what came in the place of the first button, as "Cancelar" does in
 * that of "Edição Rápida": whoever presses everything twice would undo what they have just done.
 */
export function isStray({ currentTarget: button, detail }: MouseEvent): boolean {
  const name = button.ariaLabel ?? button.textContent;
  if (detail > 1 && (button !== lastPressed?.button || name !== lastPressed.name)) return true;
  lastPressed = { button, name };
  return false;
}
