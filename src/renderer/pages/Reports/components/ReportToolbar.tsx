/*
 * Lets the user choose the days of a report, reload it and export it. It keeps no state: the
 * chosen period comes in from the parent, and each choice goes back through the same callback as a
 * complete period.
 */
import { DayField } from '@renderer/components/shared/DayField';
import { dayAfter, monthOf, today } from '@renderer/lib/periods';
import { Button, IconButton } from '@renderer/ui';
import type { ReportPeriod } from '@shared/channels/reports';
import { Download, RefreshCw } from 'lucide-react';

interface ReportToolbarProps {
  period: ReportPeriod;
  onChange: (period: ReportPeriod) => void;
  loading: boolean;
  onReload: () => unknown;
  /** Undefined in browsers on other devices, because the file would be saved on the restaurant's main computer. */
  onExport?: () => unknown;
}

/**
 * Counts back from today, which is the last day of the period: 0 gives a period that starts and
 * ends today.
 */
const fromUntilToday = (daysAgo: number): ReportPeriod => ({
  startDate: dayAfter(today(), -daysAgo),
  endDate: today(),
});

/**
 * The periods are functions, so "today" is determined at the click. Fixed values would go stale in
 * a window that stays open past midnight.
 */
const PRESETS: { label: string; period: () => ReportPeriod }[] = [
  { label: 'Hoje', period: () => fromUntilToday(0) },
  { label: 'Ontem', period: () => ({ startDate: dayAfter(today(), -1), endDate: dayAfter(today(), -1) }) },
  { label: '7D', period: () => fromUntilToday(7) },
  { label: 'Mês', period: () => monthOf(today()) },
];

/**
 * A preset replaces both ends of the period, while a day field replaces one and keeps the other.
 */
export function ReportToolbar({ period, onChange, loading, onReload, onExport }: ReportToolbarProps) {
  return (
    <>
      <div className="bg-ink/8 flex rounded-lg p-1">
        {PRESETS.map((preset) => (
          <Button
            key={preset.label}
            variant="ghost"
            title={preset.label}
            onClick={() => onChange(preset.period())}
            className="h-10 px-2"
          >
            {preset.label}
          </Button>
        ))}
      </div>
      <div className="flex items-center gap-1">
        <DayField
          label="Início do período"
          value={period.startDate}
          onChange={(startDate) => onChange({ ...period, startDate })}
        />
        <span aria-hidden className="text-muted">
          →
        </span>
        <DayField
          label="Fim do período"
          value={period.endDate}
          onChange={(endDate) => onChange({ ...period, endDate })}
        />
      </div>
      <IconButton icon={RefreshCw} label="Atualizar" variant="secondary" loading={loading} onClick={onReload} />
      {onExport && (
        <Button icon={Download} onClick={onExport} className="px-3">
          Exportar
        </Button>
      )}
    </>
  );
}
