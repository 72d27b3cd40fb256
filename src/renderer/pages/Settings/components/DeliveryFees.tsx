/*
 * Lets the user pick one of three fee modes and shows the editor that belongs to it. No state is
 * kept here: the rules and the half-typed new rows live in the parent and change through
 * callbacks. The distance and the district editors share `FeeList`, which draws the rows and the
 * form, and reports a removal by row index. Each editor turns that index, or the typed row, into a
 * complete new list and passes it up.
 */
import { formatCurrency } from '@renderer/lib/format';
import { Button, Field, IconButton, MoneyInput, Notice, NumberInput, RadioGroup, TextInput, toast } from '@renderer/ui';
import { CircleDollarSign, type LucideIcon, MapPin, Plus, Route, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';

import {
  addRange,
  addZone,
  byDistance,
  type DeliveryRules,
  isSameZone,
  NO_RANGE,
  NO_ZONE,
  type TypedRange,
  type TypedZone,
} from '../delivery-rules';

/**
 * `as const` keeps the literal values, and `satisfies` checks them against `DeliveryRules['mode']`
 * without widening them. A mode that is missing here isn't reported by that check.
 */
const MODES = [
  {
    value: 'fixed',
    label: 'Valor Fixo',
    description: 'Mesma taxa para todas as entregas dentro do alcance',
    icon: CircleDollarSign,
  },
  {
    value: 'distance',
    label: 'Por Distância (KM)',
    description: 'Calcula a distância exata pelo CEP e cobra por faixa',
    icon: Route,
  },
  {
    value: 'neighborhood',
    label: 'Por Bairro',
    description: 'Taxas personalizadas cadastradas por bairro',
    icon: MapPin,
  },
] as const satisfies { value: DeliveryRules['mode']; icon: LucideIcon; label: string; description: string }[];

interface DeliveryFeesProps {
  rules: DeliveryRules;
  /**
   * Gets just the fields that changed, so the parent must merge them into the rules. Switching the
   * mode sends `{ mode }` alone, and the fees of the other modes aren't touched.
   */
  onChange: (change: Partial<DeliveryRules>) => void;
  /**
   * The unfinished row is kept by the parent, so it survives when a change of mode removes its
   * input fields.
   */
  typedZone: TypedZone;
  onTypeZone: (typed: TypedZone) => void;
  typedRange: TypedRange;
  onTypeRange: (typed: TypedRange) => void;
}

/** Chooses how delivery fees are calculated (a fixed fee, by distance or by district), and edits those fees. */
export function DeliveryFees({ rules, onChange, typedZone, onTypeZone, typedRange, onTypeRange }: DeliveryFeesProps) {
  return (
    <div className="flex flex-col gap-5">
      <RadioGroup<DeliveryRules['mode']>
        label="Modelo de Cálculo do Frete"
        options={MODES}
        value={rules.mode}
        onChange={(mode) => onChange({ mode })}
        className="@2xl:grid-cols-3"
      />
      {rules.mode === 'fixed' && (
        <Field
          label="Taxa de Entrega Fixa (R$)"
          hint="Esta taxa será cobrada para qualquer entrega realizada dentro do raio máximo de atendimento."
        >
          <MoneyInput value={rules.fee} onChange={(fee) => onChange({ fee })} className="max-w-48" />
        </Field>
      )}
      {rules.mode === 'distance' && (
        <DistanceFees
          ranges={byDistance(rules.ranges)}
          onChange={(ranges) => onChange({ ranges })}
          typed={typedRange}
          onType={onTypeRange}
        />
      )}
      {rules.mode === 'neighborhood' && (
        <NeighborhoodFees
          zones={rules.zones}
          onChange={(zones) => onChange({ zones })}
          typed={typedZone}
          onType={onTypeZone}
        />
      )}
    </div>
  );
}

interface DistanceFeesProps {
  /**
   * Must be in the order shown, because `onRemove` looks up the row's index in this same array.
   */
  ranges: DeliveryRules['ranges'];
  onChange: (ranges: DeliveryRules['ranges']) => void;
  typed: TypedRange;
  onType: (typed: TypedRange) => void;
}

function DistanceFees({ ranges, onChange, typed, onType }: DistanceFeesProps) {
  function add() {
    // A falsy result means that the row wasn't added. The fields then keep what was typed, so that
    // it can be corrected.
    const added = addRange(ranges, typed);
    if (!added) return;
    onChange(added);
    onType(NO_RANGE);
    // `typed` is still the row from this render, although `onType` has just asked for an empty
    // one. The `!` relies on `addRange` having turned down a row without a distance.
    toast.success(`Faixa até ${formatKm(typed.maxKm!)} km adicionada!`);
  }

  // A range is removed by its bound and not by its index, so equal bounds go together: with 2, 5
  // and 5 km, removing the second row leaves 2. `ranges` arrives as `byDistance` returned it, and
  // the list passed up keeps that order.
  return (
    <FeeList
      title="Faixas de Preço por Distância"
      empty="Nenhuma faixa cadastrada. Adicione ao menos uma faixa abaixo."
      rows={ranges.map((range, index) => ({
        mark: index + 1,
        label: (
          <>
            Até <strong>{formatKm(range.maxKm)} km</strong> de distância
          </>
        ),
        fee: range.fee,
      }))}
      removeLabel="Excluir faixa"
      onRemove={(index) => onChange(ranges.filter(({ maxKm: bound }) => bound !== ranges[index]!.maxKm))}
      addLabel="Adicionar Faixa"
      onAdd={add}
      note={
        <Notice>
          O cardápio digital localiza as coordenadas do cliente pelo CEP e calcula a distância exata em linha reta até o
          restaurante, aplicando a taxa da faixa correspondente.
        </Notice>
      }
    >
      <Field label="Distância Máxima (km)" className="flex-1 basis-40">
        <NumberInput
          nullable
          value={typed.maxKm}
          onChange={(maxKm) => onType({ ...typed, maxKm })}
          min={0}
          step={0.5}
          decimals={2}
          placeholder="Ex: 3"
        />
      </Field>
      <Field label="Taxa de Entrega (R$)" className="flex-1 basis-40">
        <MoneyInput nullable value={typed.fee} onChange={(fee) => onType({ ...typed, fee })} />
      </Field>
    </FeeList>
  );
}

interface NeighborhoodFeesProps {
  zones: DeliveryRules['zones'];
  onChange: (zones: DeliveryRules['zones']) => void;
  typed: TypedZone;
  onType: (typed: TypedZone) => void;
}

function NeighborhoodFees({ zones, onChange, typed, onType }: NeighborhoodFeesProps) {
  function add() {
    // As with the ranges, a falsy result leaves both the list and the fields alone.
    const added = addZone(zones, typed);
    if (!added) return;
    onChange(added);
    onType(NO_ZONE);
    toast.success(`Bairro ${typed.name.trim()} adicionado!`);
  }

  // Removal compares names with `isSameZone`, so every zone that it counts as the same district as
  // the clicked row goes, not just that row.
  return (
    <FeeList
      title="Bairros e Taxas Personalizadas"
      empty="Nenhum bairro cadastrado. Adicione os bairros atendidos abaixo."
      rows={zones.map((zone) => ({
        mark: <MapPin aria-hidden className="size-4" />,
        label: zone.bairro,
        fee: zone.taxa,
      }))}
      removeLabel="Excluir bairro"
      onRemove={(index) => onChange(zones.filter((zone) => !isSameZone(zone, zones[index]!.bairro)))}
      addLabel="Adicionar Bairro"
      onAdd={add}
    >
      <Field label="Nome do Bairro" className="flex-1 basis-40">
        <TextInput value={typed.name} onChange={(name) => onType({ ...typed, name })} placeholder="Ex: Centro" />
      </Field>
      <Field label="Taxa (R$)" className="flex-1 basis-40">
        <MoneyInput nullable value={typed.fee} onChange={(fee) => onType({ ...typed, fee })} />
      </Field>
    </FeeList>
  );
}

interface FeeListProps {
  title: string;
  note?: ReactNode;
  /** Shown instead of the list while it has no rows. */
  empty: string;
  /**
   * The position in this array is what `onRemove` gets, so callers must build the rows in the
   * order of their own list. A `fee` of 0 is shown as "Grátis".
   */
  rows: { mark: ReactNode; label: ReactNode; fee: number }[];
  removeLabel: string;
  onRemove: (index: number) => void;
  addLabel: string;
  onAdd: () => void;
  /** The input fields for a new row. */
  children: ReactNode;
}

function FeeList({ title, note, empty, rows, removeLabel, onRemove, addLabel, onAdd, children }: FeeListProps) {
  return (
    <section className="flex flex-col gap-3">
      <h3 className="font-semibold">{title}</h3>
      {note}
      {rows.length === 0 ? (
        <p className="text-muted">{empty}</p>
      ) : (
        <ul className="divide-line border-line max-h-80 divide-y overflow-y-auto rounded-lg border">
          {rows.map(({ mark, label, fee }, index) => (
            // oxlint-disable-next-line react/no-array-index-key -- rows have no id, and two of them may be equal
            <li key={index} className="flex min-h-13 items-center gap-3 px-3">
              <span className="bg-brand/10 text-brand flex size-7 shrink-0 items-center justify-center rounded-full text-sm font-bold">
                {mark}
              </span>
              <span className="min-w-0 flex-1 break-words">{label}</span>
              <span className="font-semibold">{fee === 0 ? 'Grátis' : formatCurrency(fee)}</span>
              <IconButton icon={Trash2} label={removeLabel} variant="danger" onClick={() => onRemove(index)} />
            </li>
          ))}
        </ul>
      )}
      <form
        noValidate
        className="bg-sunken flex flex-wrap items-end gap-3 rounded-lg p-4"
        onSubmit={(event) => {
          // The page would reload on submit without this. `noValidate` turns off the browser's own
          // checks, so `onAdd` must decide whether the typed row is acceptable.
          event.preventDefault();
          onAdd();
        }}
      >
        {children}
        <Button type="submit" icon={Plus}>
          {addLabel}
        </Button>
      </form>
    </section>
  );
}

/**
 * Brazilian format with a decimal comma: 2.5 gives "2,5", and 3 gives "3".
 */
const formatKm = (km: number): string => km.toLocaleString('pt-BR');
