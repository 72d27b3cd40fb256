/*
 * Presents the customer's side of a dispute: the message, a photo gallery and the items concerned.
 * Photos of the dispute as a whole and photos of single items are merged into one gallery, where
 * an `EvidenceImage` loads each of them. The gallery and the item list are left out when empty,
 * while the message section always appears, with a standard sentence if there is no message.
 */
import { formatCurrency } from '@renderer/lib/format';
import type { DisputedItem, DisputeFacts } from '@shared/utils/disputes';

import { EvidenceImage } from './EvidenceImage';

interface ComplaintProps {
  message: string | null;
  /**
   * Ready-made display text, printed unchanged after "Criada em".
   */
  date: string;
  facts: DisputeFacts;
}

/** The customer's message, their photos, and the items for which they want their money back. */
export function Complaint({ message, date, facts: { pictures, items } }: ComplaintProps) {
  // The dispute's own photos come first, then those of the items in list order. One general photo
  // and two photos of the second item give "Evidência 1", "Evidência Item 2" and "Evidência Item
  // 2", so the number names the item and not the photo.
  const evidence = [
    ...pictures.map((url, index) => ({ url, alt: `Evidência ${index + 1}` })),
    ...items.flatMap((item, index) => item.pictures.map((url) => ({ url, alt: `Evidência Item ${index + 1}` }))),
  ];
  return (
    <>
      <section>
        <h3 className="font-bold">Mensagem do Cliente</h3>
        <blockquote className="border-line-strong mt-2 border-l-4 pl-4 text-lg break-words">
          {message ? `“${message}”` : 'O cliente iniciou uma disputa para este pedido sem mensagem adicional.'}
        </blockquote>
        <p className="text-muted mt-1.5 text-sm">Criada em {date}</p>
      </section>
      {evidence.length > 0 && (
        <section>
          <h3 className="font-bold">Evidências do Cliente</h3>
          <div className="mt-2 flex flex-wrap gap-3">
            {evidence.map(({ url, alt }, index) => (
              // oxlint-disable-next-line react/no-array-index-key -- the same photo may come twice
              <EvidenceImage key={index} url={url} alt={alt} className="size-32" />
            ))}
          </div>
        </section>
      )}
      {items.length > 0 && (
        <section>
          <h3 className="font-bold">Itens em Disputa</h3>
          <ul className="divide-line border-line mt-2 divide-y rounded-lg border">
            {items.map((item, index) => (
              // oxlint-disable-next-line react/no-array-index-key -- two items may have exactly the same content
              <Item key={index} item={item} number={index + 1} />
            ))}
          </ul>
        </section>
      )}
    </>
  );
}

/**
 * `number` is the position in the list, counted from 1, and is used only when the item has no
 * name: an unnamed complement in third place reads "Sub-item 3 (Complemento)". The price is shown
 * per unit, marked "cada" from a quantity of 2, and no total is calculated.
 */
function Item({ item, number }: { item: DisputedItem; number: number }) {
  const { name, quantity, price, reason, isComplement } = item;
  return (
    <li className="px-4 py-2.5">
      <p className="flex justify-between gap-4">
        <span className="min-w-0 break-words">
          {quantity}x {name ?? `${isComplement ? 'Sub-item' : 'Item'} ${number}`}
          {isComplement && <span className="text-muted"> (Complemento)</span>}
        </span>
        <span className="font-semibold whitespace-nowrap">
          {formatCurrency(price)}
          {quantity > 1 && <span className="text-muted font-normal"> cada</span>}
        </span>
      </p>
      {reason && <p className="text-muted text-sm">“{reason}”</p>}
    </li>
  );
}
