/*
 * Draws one line of a chat's cart and reports edits of its quantity and note through `onChange`.
 * The line itself belongs to the parent: what is shown comes from the `line` prop, and an edit
 * becomes visible when the parent passes a changed line back. The state kept here is just whether
 * the note is being edited and, inside `NoteEditor`, the text typed but not yet handed over.
 */
import type { CartLine } from '@renderer/components/Sale/cart';
import { cn, formatCurrency } from '@renderer/lib';
import { takeFocus } from '@renderer/lib/take-focus';
import { IconButton, NumberInput, TextInput } from '@renderer/ui';
import { lineTotal } from '@shared/utils/order-totals';
import { Check, StickyNote, Trash2, X } from 'lucide-react';
import { useState } from 'react';

interface CartItemProps {
  line: CartLine;
  /**
   * Turns the line into plain reading: the two buttons go away, the quantity becomes text and a
   * click on the note does nothing.
   */
  isLocked: boolean;
  /**
   * Gets just the fields that change, for the parent to merge into the line. Removing has no
   * callback of its own: the delete button sends `{ quantity: 0 }`, the same change that the
   * number field sends at its minimum.
   */
  onChange: (changes: Partial<CartLine>) => void;
}

export function CartItem({ line, isLocked, onChange }: CartItemProps) {
  const { productName, unitPrice, quantity, extras, notes } = line;
  const [isNoting, setIsNoting] = useState(false);
  const openNote = () => !isLocked && setIsNoting(true);
  return (
    <li className="border-line rounded-md border p-2.5">
      <div className="flex gap-1">
        <div className="min-w-0 flex-1">
          <p className="leading-5 font-semibold wrap-break-word">{productName}</p>
          <p className="text-muted text-sm">{formatCurrency(unitPrice)} cada</p>
        </div>
        {!isLocked && (
          <>
            <IconButton
              size="sm"
              icon={StickyNote}
              label="Observação"
              onClick={openNote}
              className={cn(notes && 'bg-amber/25 text-warning')}
            />
            <IconButton size="sm" icon={Trash2} label="Remover" onClick={() => onChange({ quantity: 0 })} />
          </>
        )}
      </div>
      {extras.length > 0 && (
        <ul className="text-muted mt-1 text-sm">
          {extras.map((extra, index) => (
            <li key={index} className="flex justify-between gap-2">
              <span className="wrap-anywhere">
                + {extra.quantity}x {extra.name}
              </span>
              {extra.price > 0 && <span>{formatCurrency(extra.price * extra.quantity)}</span>}
            </li>
          ))}
        </ul>
      )}
      {isNoting ? (
        <NoteEditor notes={notes} onClose={() => setIsNoting(false)} onSave={(typed) => onChange({ notes: typed })} />
      ) : (
        notes && (
          <button
            type="button"
            disabled={isLocked}
            onClick={openNote}
            className="tint-warning tinted mt-1.5 w-full rounded-sm border px-2 py-1 text-left text-sm wrap-anywhere"
          >
            "{notes}"
          </button>
        )
      )}
      <div className="mt-2 flex items-center justify-between gap-2">
        {isLocked ? (
          <span className="font-semibold">{quantity}x</span>
        ) : (
          <NumberInput
            stepper
            size="sm"
            aria-label={`Quantidade de ${productName}`}
            min={0}
            nullable
            value={quantity}
            // An empty field changes nothing: the user is about to type another number.
            onChange={(count) => count !== null && onChange({ quantity: count })}
          />
        )}
        <span className="font-bold">{formatCurrency(lineTotal(line))}</span>
      </div>
    </li>
  );
}

interface NoteEditorProps {
  notes: string;
  /**
   * Separate from `onClose`, because the note is also saved when the focus leaves an editor that
   * stays open.
   */
  onSave: (notes: string) => void;
  onClose: () => void;
}

/**
 * Hands the text over when the focus leaves or when staff confirm. If "sem cebola " is typed,
 * leaving saves it with its last space, while Enter or the check button saves "sem cebola" and
 * closes the editor. Moving from the field to one of the buttons isn't leaving, since both lie
 * inside the same `div`.
 */
function NoteEditor({ notes, onSave, onClose }: NoteEditorProps) {
  /** Undefined until staff type something. Until then, the field shows the stored note, which others may change. */
  const [typed, setTyped] = useState<string>();
  /** Keeps a space at the end, because staff may look at another window in the middle of a note. */
  function save(note = typed?.trimStart()) {
    // Undefined means that nothing was edited, so the stored note isn't overwritten. A field that
    // was emptied gives a string without characters, which does get through and erases the note.
    if (note !== undefined) onSave(note);
    setTyped(undefined);
  }
  // If nothing was typed, `trim` gives undefined, and so does the default of `save`: the editor
  // closes without saving.
  function confirm() {
    save(typed?.trim());
    onClose();
  }
  return (
    <div
      className="mt-1.5 flex items-center"
      // Staff may go on without confirming the note.
      onBlur={({ currentTarget, relatedTarget }) => !currentTarget.contains(relatedTarget) && save()}
    >
      <TextInput
        ref={takeFocus}
        aria-label="Observação"
        placeholder="Ex: sem cebola, bem passado..."
        value={typed ?? notes}
        onChange={(text) => setTyped(text === notes ? undefined : text)}
        onKeyDown={({ key }) => {
          if (key === 'Enter') confirm();
          // Goes past `save`, so the typed text isn't handed over.
          if (key === 'Escape') onClose();
        }}
        autoComplete="off"
      />
      <IconButton size="sm" icon={Check} label="Confirmar" onClick={confirm} />
      <IconButton
        size="sm"
        icon={X}
        label="Cancelar"
        onMouseDown={(event) => event.preventDefault()} // keeps the focus in the field, which would save the note
        onClick={onClose}
      />
    </div>
  );
}
