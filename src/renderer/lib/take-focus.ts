/**
 * Use this as the `ref` of a field or heading that replaces the element with the focus: it gets the focus when it
 * appears.
 */
export const takeFocus = (element: HTMLElement | null): void => element?.focus();
