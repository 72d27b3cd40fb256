/** Pass this as `ref` to an element that must get the focus when it appears. */
export const takeFocus = (element: HTMLElement | null): void => element?.focus();
