import { cn, formatCurrency } from '@renderer/lib';
import { moveFocus } from '@renderer/lib/arrow-keys';
import { Badge, Button, Dialog, Field, NumberInput, TextArea } from '@renderer/ui';
import type { ProductDetails } from '@shared/channels/menu';
import type { NewOrderExtra } from '@shared/channels/orders';
import { lineTotal } from '@shared/utils/order-totals';
import { Check } from 'lucide-react';
import { useState } from 'react';

import {
  type Choices,
  chosenExtras,
  enoughChoices,
  isFull,
  missingChoices,
  type OptionGroup,
  toggleOption,
} from './options';

export interface ProductChoice {
  quantity: number;
  extras: NewOrderExtra[];
  notes: string;
}

interface ProductOptionsModalProps {
  product: ProductDetails;
  onClose: () => void;
  onConfirm: (choice: ProductChoice) => void;
}

/** The dialog that asks for a product's options, extras, quantity and notes before it is added to the cart. */
export function ProductOptionsModal({ product, onClose, onConfirm }: ProductOptionsModalProps) {
  const [choices, setChoices] = useState<Choices>({ options: {}, extras: {} });
  const [quantity, setQuantity] = useState(1);
  const [notes, setNotes] = useState('');

  const extras = chosenExtras(product, choices);
  const missing = missingChoices(product, choices);

  function toggle(group: OptionGroup, optionId: number) {
    setChoices(({ options, ...rest }) => ({
      ...rest,
      options: { ...options, [group.id]: toggleOption(group, options[group.id] ?? [], optionId) },
    }));
  }

  return (
    <Dialog
      size="lg"
      title={product.name}
      description={product.description}
      onClose={onClose}
      closeOnBackdrop
      onSubmit={() => missing.length === 0 && onConfirm({ quantity, extras, notes })}
      footer={
        <div className="flex w-full flex-wrap items-center justify-end gap-3">
          <ul className="text-danger min-w-0 flex-1 basis-60 text-sm font-medium" aria-live="polite">
            {missing.map((message) => (
              <li key={message}>• {message}</li>
            ))}
          </ul>
          <NumberInput stepper size="lg" aria-label="Quantidade" min={1} value={quantity} onChange={setQuantity} />
          <Button type="submit" variant="primary" size="lg" disabled={missing.length > 0} className="max-sm:flex-1">
            Adicionar • {formatCurrency(lineTotal({ unitPrice: product.price, quantity, extras }))}
          </Button>
        </div>
      }
    >
      <div className="space-y-6" data-tiles>
        <p className="flex justify-between">
          <span className="text-muted">Preço Base</span>
          <span className="font-semibold">{formatCurrency(product.price)}</span>
        </p>

        {product.extraGroups.map((group) => (
          <OptionGroupField
            key={group.id}
            group={group}
            least={enoughChoices(product, group)}
            chosen={choices.options[group.id] ?? []}
            onToggle={(optionId) => toggle(group, optionId)}
          />
        ))}

        {product.extras.length > 0 && (
          <section aria-labelledby="loose-extras">
            <h3 id="loose-extras" className="font-bold">
              Adicionais Avulsos
            </h3>
            <p className="text-muted text-sm">Adicione mais itens ao seu produto</p>
            <ul className="divide-line mt-2 divide-y">
              {product.extras.map(({ id, name, price, maxQuantity }) => (
                <li key={id} className="flex items-center gap-3 py-2">
                  <span className="min-w-0 flex-1 wrap-break-word">{name}</span>
                  <Surcharge price={price} />
                  <NumberInput
                    stepper
                    aria-label={name}
                    min={0}
                    max={maxQuantity}
                    value={choices.extras[id] ?? 0}
                    onChange={(count) => setChoices({ ...choices, extras: { ...choices.extras, [id]: count } })}
                  />
                </li>
              ))}
            </ul>
          </section>
        )}

        <Field label="Observações">
          <TextArea
            rows={2}
            value={notes}
            onChange={setNotes}
            placeholder="Ex: sem cebola, ponto da carne mal passado, molho à parte..."
          />
        </Field>
      </div>
    </Dialog>
  );
}

interface OptionGroupFieldProps {
  group: OptionGroup;
  /** How many options must be chosen. */
  least: number;
  chosen: number[];
  onToggle: (optionId: number) => void;
}

function OptionGroupField({ group, least, chosen, onToggle }: OptionGroupFieldProps) {
  const { name, required, minSelections, maxSelections, items } = group;
  const isRequired = required || minSelections > 0;
  return (
    <fieldset>
      <legend className="float-left flex w-full flex-wrap items-center gap-x-2.5">
        <span className="font-bold">{name}</span>
        <Badge tone={isRequired ? 'warning' : 'neutral'}>{isRequired ? 'Obrigatório' : 'Opcional'}</Badge>
        <span className="text-muted w-full text-sm">
          Escolha de {least} a {maxSelections} {maxSelections === 1 ? 'opção' : 'opções'}
          <span className="float-right font-semibold">
            {chosen.length}/{maxSelections}
          </span>
        </span>
      </legend>
      <div className="clear-both grid gap-2 pt-2 sm:grid-cols-2">
        {items.map(({ id, name: option, price }) => {
          const isChosen = chosen.includes(id);
          return (
            <label
              key={id}
              className="border-line-strong hover:bg-sunken has-checked:border-brand has-checked:bg-brand/8 has-checked:ring-brand has-focus-visible:outline-focus relative flex min-h-12 cursor-pointer items-center gap-3 rounded-md border px-3 py-2 select-none has-checked:ring-1 has-focus-visible:outline-3 has-focus-visible:outline-offset-2 has-disabled:pointer-events-none has-disabled:opacity-45"
            >
              {/* A checkbox even if only one option is allowed: unlike a radio button, it can be deselected again. */}
              <input
                type="checkbox"
                data-tile
                onKeyDown={moveFocus}
                checked={isChosen}
                disabled={!isChosen && isFull(group, chosen)}
                onChange={() => onToggle(id)}
                className="absolute opacity-0"
              />
              <span
                className={cn(
                  'border-line-strong text-on-brand flex size-5 shrink-0 items-center justify-center border-2',
                  maxSelections === 1 ? 'rounded-full' : 'rounded-sm',
                  isChosen && 'border-brand bg-brand',
                )}
              >
                {isChosen && <Check aria-hidden className="size-3.5" strokeWidth={3.5} />}
              </span>
              <span className="min-w-0 flex-1 wrap-break-word">{option}</span>
              <Surcharge price={price} />
            </label>
          );
        })}
      </div>
    </fieldset>
  );
}

const Surcharge = ({ price }: { price: number }) =>
  price > 0 && <span className="text-muted font-semibold whitespace-nowrap">+ {formatCurrency(price)}</span>;
