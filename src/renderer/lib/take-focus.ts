/** For the `ref` of a field or heading that comes up in place of what had the focus. */
export const takeFocus = (element: HTMLElement | null): void => element?.focus();
