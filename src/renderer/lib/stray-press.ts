/**
 * Whoever presses everything twice means one thing. The second press may fall on what came in the place of the first,
 * as "Cancelar" does in that of "Edição Rápida", or on what a dialog uncovered as it closed: another dish, another
 * order. It does nothing there.
 */
export function stopStrayPresses(): void {
  let first: { control: Element; name: string | null } | undefined;
  const check = (event: MouseEvent) => {
    const target = event.target as Element;
    const control = target.closest('button, a, label, tr') ?? target;
    const name = control.ariaLabel ?? control.textContent;
    // A key's press, and the one that a label passes on, count as none.
    if (event.detail === 1) first = { control, name };
    if (event.detail <= 1 || (control === first?.control && name === first.name)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  // The cursor stays in the first field of a dialog that has just opened.
  addEventListener('mousedown', check, { capture: true });
  addEventListener('click', check, { capture: true });
}
