/*
 * Edits the option groups of a product and the options in each group, as part of the product form.
 * Groups and options are two nested field arrays, and every input is bound to the form by a path
 * made of array indexes. The components hold no values themselves, so whatever is added, changed
 * or removed here lives in the form of the caller, which passes in `control`. Rows are keyed by
 * `rowKey` and not by index, so that each keeps its inputs when an earlier one is removed.
 */
import { Button, EmptyState, FormField, IconButton, MoneyInput, NumberInput, Switch, TextInput } from '@renderer/ui';
import { ListPlus, Plus, Trash2 } from 'lucide-react';
import { useController, useFieldArray } from 'react-hook-form';

import { OptionPicture } from './ImageField';
import type { ProductControl } from './product-form';

/** Edits the option groups of a product, such as "How should the meat be done?" or "Choose a drink". */
export function ExtraGroups({ control }: { control: ProductControl }) {
  // Without `keyName`, the form library would replace the ids of the stored groups with its own row keys.
  const { fields, append, remove } = useFieldArray({ control, name: 'extraGroups', keyName: 'rowKey' });
  // A new group starts optional, with at most one choice and no options. `fields.length` is still
  // the old count when the button is clicked, and so the index of the new group: with 2 groups
  // present, the focus goes to `extraGroups.2.name`.
  return (
    <div className="flex flex-col gap-4">
      <div className="flex flex-wrap items-center gap-3">
        <h3 className="min-w-0 flex-1 basis-60 text-lg font-bold">
          Grupos de Opcionais (Acompanhamentos / Modificadores)
        </h3>
        <Button
          icon={Plus}
          onClick={() =>
            append(
              { name: '', minSelections: 0, maxSelections: 1, required: false, items: [] },
              { focusName: `extraGroups.${fields.length}.name` },
            )
          }
        >
          Novo Grupo
        </Button>
      </div>
      {fields.length === 0 && (
        <EmptyState
          icon={ListPlus}
          title={'Nenhum grupo de opcionais adicionado a este produto. Clique em "Novo Grupo" para começar.'}
        />
      )}
      {fields.map(({ rowKey }, index) => (
        <GroupCard key={rowKey} control={control} groupIndex={index} onRemove={() => remove(index)} />
      ))}
    </div>
  );
}

interface GroupProps {
  control: ProductControl;
  /**
   * Current position in the array, not a lasting id. It drops by one when an earlier group is
   * removed, and the paths built from it follow.
   */
  groupIndex: number;
}

function GroupCard({ control, groupIndex, onRemove }: GroupProps & { onRemove: () => void }) {
  // `as const` keeps the path a template literal type, which lets the form check the field names
  // built from it. Group 2 gives `extraGroups.2`, and its name field `extraGroups.2.name`.
  const place = `extraGroups.${groupIndex}` as const;
  // Bound a second time besides the "Mínimo" input below. Both work on the same form value, so a
  // minimum set by the switch appears in that input at once.
  const minimum = useController({ control, name: `${place}.minSelections` }).field;
  const required = useController({ control, name: `${place}.required` }).field;

  // Keeps the switch and the minimum in step. Turning it on raises a minimum of 0 to 1 but leaves
  // 3 as it is. An emptied minimum also becomes 1, because `Math.max` counts null as 0. Turning it
  // off discards the minimum, so switching back on gives 1, not the earlier 3.
  function setRequired(next: boolean) {
    required.onChange(next);
    // A required group needs a minimum of at least 1, and any other group 0, because the check of an order looks at
    // the minimum, not at `required`.
    minimum.onChange(next ? Math.max(minimum.value, 1) : 0);
  }

  return (
    <section className="border-line rounded-lg border p-4">
      <div className="grid grid-cols-2 items-start gap-4 md:grid-cols-[1fr_7rem_7rem_auto_auto]">
        <FormField control={control} name={`${place}.name`} label="Nome do Grupo" className="max-md:col-span-2">
          {(field) => <TextInput {...field} placeholder="Ex: Ponto da Carne, Escolha a Bebida..." />}
        </FormField>
        <FormField control={control} name={`${place}.minSelections`} label="Mínimo">
          {(field) => <NumberInput {...field} nullable min={required.value ? 1 : 0} />}
        </FormField>
        <FormField control={control} name={`${place}.maxSelections`} label="Máximo">
          {(field) => <NumberInput {...field} nullable min={0} />}
        </FormField>
        <div className="flex flex-col gap-1.5 text-sm font-semibold">
          Obrigatório
          <span className="flex h-11 items-center">
            <Switch label="Obrigatório" checked={required.value} onChange={setRequired} onBlur={required.onBlur} />
          </span>
        </div>
        <IconButton
          icon={Trash2}
          label="Remover Grupo"
          variant="danger"
          onClick={onRemove}
          className="mt-6.5 max-md:justify-self-end"
        />
      </div>
      <ExtraGroupItems control={control} groupIndex={groupIndex} />
    </section>
  );
}

/**
 * Edits the options of one group through a field array of its own, nested in that of the groups.
 * Its path contains the group's index, so adding or removing an option leaves the other groups
 * alone.
 */
function ExtraGroupItems({ control, groupIndex }: GroupProps) {
  // Needs `keyName` for the same reason as the groups: a stored option's own id must not give way
  // to a row key.
  const { fields, append, remove } = useFieldArray({
    control,
    name: `extraGroups.${groupIndex}.items`,
    keyName: 'rowKey',
  });
  return (
    <div className="bg-sunken mt-4 rounded-md p-3">
      <div className="mb-2 flex items-center gap-3">
        <h4 className="min-w-0 flex-1 font-semibold">Opções do Grupo</h4>
        <Button size="sm" icon={Plus} onClick={() => append({ name: '', price: 0, available: true, imagePath: '' })}>
          Adicionar Opção
        </Button>
      </div>
      {fields.length === 0 && <p className="text-muted py-2">Nenhuma opção adicionada neste grupo.</p>}
      <ul className="flex flex-col gap-2">
        {fields.map(({ rowKey }, index) => (
          <OptionRow
            key={rowKey}
            control={control}
            place={`extraGroups.${groupIndex}.items.${index}`}
            onRemove={() => remove(index)}
          />
        ))}
      </ul>
    </div>
  );
}

interface OptionRowProps {
  control: ProductControl;
  /**
   * Full path of the option in the form. The second option of the first group is
   * `extraGroups.0.items.1`.
   */
  place: `extraGroups.${number}.items.${number}`;
  onRemove: () => void;
}

function OptionRow({ control, place, onRemove }: OptionRowProps) {
  // Bound here because the picture control isn't wrapped in a `FormField`. It gets an empty string
  // where the form holds null or nothing, and its changes go straight into the form.
  const picture = useController({ control, name: `${place}.imagePath` }).field;
  const available = useController({ control, name: `${place}.available` }).field;
  return (
    <li className="bg-surface flex flex-wrap items-start gap-3 rounded-md p-2">
      <OptionPicture imagePath={picture.value ?? ''} onChange={picture.onChange} />
      <FormField control={control} name={`${place}.name`} label="Nome da opção" hideLabel className="flex-1 basis-48">
        {(field) => <TextInput {...field} placeholder="Nome da opção (ex: Pão Brioche)" />}
      </FormField>
      <FormField control={control} name={`${place}.price`} label="Preço da opção" hideLabel className="w-32">
        {(field) => <MoneyInput {...field} />}
      </FormField>
      <span className="flex h-11 items-center gap-2 text-sm font-semibold">
        Ativo
        <Switch
          label="Ativo"
          checked={available.value}
          onChange={available.onChange}
          onBlur={available.onBlur}
          className="data-checked:bg-success"
        />
      </span>
      <IconButton icon={Trash2} label="Remover opção" variant="danger" onClick={onRemove} />
    </li>
  );
}
