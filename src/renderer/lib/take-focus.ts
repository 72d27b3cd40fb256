/** Pass this as `ref` to an element that must get the focus when it appears. */
export const takeFocus = (element: HTMLElement | null): void => element?.focus();

/**
 * Leaves the focused field for a moment, because some fields only take over what was typed when they lose the focus. Call
 * this before a key sends a form or opens another page.
 */
export function endTyping(): void {
  const field = document.activeElement as HTMLElement | null;
  field?.blur();
  field?.focus();
}
