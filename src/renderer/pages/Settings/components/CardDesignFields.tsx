/*
 * Draws the form controls for the design of the table cards and holds no state of its own. The
 * current design comes in from the parent, and each control reports a full new design through
 * `onChange`, which the parent must pass back in for the control to show it.
 */
import { Checkbox, RadioGroup, SegmentedControl } from '@renderer/ui';
import type { ReactNode } from 'react';

import { type CardDesign, FORMATS } from '../table-cards';

const THEME_OPTIONS = [
  { value: 'clean-light', label: 'Clássico (Fundo Claro)' },
  { value: 'dark-premium', label: 'Premium (Totem Escuro)' },
] as const;

/**
 * The names come from `FORMATS`, but the pixel sizes are written out here, so a change of the
 * dimensions there doesn't reach these descriptions.
 */
const FORMAT_OPTIONS = [
  { value: '15x10', label: FORMATS['15x10'].name, description: '1200 x 1800 px (300 DPI)' },
  { value: '6x6', label: FORMATS['6x6'].name, description: '1000 x 1000 px (Quadrada)' },
] as const;

const LOGO_SIZES = [
  { value: 'sm', label: 'Pequeno' },
  { value: 'md', label: 'Médio' },
  { value: 'lg', label: 'Grande' },
] as const;

interface CardDesignFieldsProps {
  design: CardDesign;
  onChange: (design: CardDesign) => void;
}

export function CardDesignFields({ design, onChange }: CardDesignFieldsProps) {
  // Copies the design and replaces the changed fields, so the object from the parent isn't
  // mutated. With the theme "clean-light" and the format "6x6", `change({ theme: 'dark-premium'
  // })` reports the new theme with "6x6" unchanged. Hiding the logo likewise keeps `logoSize`,
  // although its control is then disabled.
  const change = (changes: Partial<CardDesign>) => onChange({ ...design, ...changes });
  return (
    <>
      <Group title="Estilo do Design (Tema)">
        <RadioGroup<CardDesign['theme']>
          label="Estilo do Design (Tema)"
          columns={2}
          options={THEME_OPTIONS}
          value={design.theme}
          onChange={(theme) => change({ theme })}
        />
      </Group>
      <Group title="Formato das Imagens Geradas">
        <RadioGroup<CardDesign['format']>
          label="Formato das Imagens Geradas"
          columns={2}
          options={FORMAT_OPTIONS}
          value={design.format}
          onChange={(format) => change({ format })}
        />
      </Group>
      <Group title="Configuração de Logo e Nomes">
        <div className="flex flex-wrap gap-x-6">
          <Checkbox
            label="Exibir Logotipo da Loja"
            checked={design.showLogo}
            onChange={(showLogo) => change({ showLogo })}
          />
          <Checkbox
            label="Exibir Nome do Restaurante"
            checked={design.showName}
            onChange={(showName) => change({ showName })}
          />
          <Checkbox
            label="Exibir Número da Mesa"
            checked={design.showLabel}
            onChange={(showLabel) => change({ showLabel })}
          />
        </div>
      </Group>
      <Group title="Tamanho do Logotipo">
        <SegmentedControl
          label="Tamanho do Logotipo"
          segments={LOGO_SIZES}
          value={design.logoSize}
          onChange={(logoSize) => change({ logoSize })}
          disabled={!design.showLogo}
        />
      </Group>
    </>
  );
}

const Group = ({ title, children }: { title: string; children: ReactNode }) => (
  <div>
    <h3 className="mb-2 font-semibold">{title}</h3>
    {children}
  </div>
);
