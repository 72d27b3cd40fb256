import type { MouseEvent } from 'react';

let lastPressed: { button: Element; name: string | null; place: DOMRect } | undefined;

/**
 * Whether the second press of a double click fell on what came in the place of the first button, as "Cancelar" does in
 * that of "Edição Rápida": whoever presses everything twice would undo what they have just done. Two quick taps on
 * neighbouring keys are a double click to the browser, too; both count.
 */
export function isStray({ currentTarget: button, detail, clientX: x, clientY: y }: MouseEvent): boolean {
  const name = button.ariaLabel ?? button.textContent;
  if (detail > 1 && lastPressed && (button !== lastPressed.button || name !== lastPressed.name)) {
    const { left, right, top, bottom } = lastPressed.place;
    if (x >= left && x <= right && y >= top && y <= bottom) return true;
  }
  lastPressed = { button, name, place: button.getBoundingClientRect() };
  return false;
}
