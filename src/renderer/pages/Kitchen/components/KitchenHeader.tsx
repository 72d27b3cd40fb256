/*
 * Draws the bar at the top of the kitchen's screen: the number of orders, the sound switch, the
 * zoom, the clock and the choice of station. It keeps no state: each value comes in through the
 * props, and each action goes back to the parent through a callback, so a control changes its look
 * only once the parent passes a new value.
 */
import { Button, IconButton, Slider } from '@renderer/ui';
import type { Category } from '@shared/types/records';
import { ClockAlert, Volume2, VolumeX } from 'lucide-react';

import { LARGEST_ZOOM, SMALLEST_ZOOM } from '../useZoom';

/**
 * Created once for the module, because the header is rendered again whenever the time changes and
 * creating a formatter is comparatively slow. It uses the device's time zone.
 */
const clock = new Intl.DateTimeFormat('pt-BR', { timeStyle: 'medium' });

interface KitchenHeaderProps {
  /**
   * The clock shows this value and doesn't tick by itself, so the parent has to keep passing a new
   * time.
   */
  now: Date;
  activeCount: number;
  lateCount: number;
  onShowLate: () => void;
  stations: readonly Category[];
  /** The chosen station. Null: all stations are shown. */
  stationId: number | null;
  onChooseStation: (id: number | null) => void;
  /**
   * A factor, not a percentage: 1 is 100%.
   */
  zoom: number;
  onZoom: (zoom: number) => void;
  soundOn: boolean;
  onSwitchSound: () => void;
}

export function KitchenHeader(props: KitchenHeaderProps) {
  const { now, activeCount, lateCount, stations, stationId, zoom, soundOn } = props;
  return (
    <header className="border-line bg-surface flex shrink-0 flex-col gap-3 border-b px-4 py-3">
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2 sm:gap-x-5">
        <div className="notices-place min-w-56 flex-1">
          <h1 className="text-xl font-extrabold tracking-tight sm:text-2xl">MONITOR DE COZINHA</h1>
          <p className="text-muted text-lg font-semibold">{activeCount} pedidos ativos</p>
        </div>
        <IconButton
          icon={soundOn ? Volume2 : VolumeX}
          label={soundOn ? 'Desligar o som' : 'Ligar o som'}
          size="lg"
          variant="secondary"
          className={soundOn ? 'text-success' : 'text-danger'}
          onClick={props.onSwitchSound}
        />
        {lateCount > 0 && (
          <Button size="lg" variant="danger" icon={ClockAlert} onClick={props.onShowLate}>
            {lateCount} {lateCount === 1 ? 'atrasado' : 'atrasados'}
          </Button>
        )}
        <Slider
          label="Zoom"
          unit="%"
          min={SMALLEST_ZOOM * 100}
          max={LARGEST_ZOOM * 100}
          step={10}
          value={Math.round(zoom * 100)}
          onChange={(percent) => props.onZoom(percent / 100)}
          className="w-44 max-sm:w-auto max-sm:flex-1"
        />
        <time className="text-3xl font-extrabold max-sm:hidden">{clock.format(now)}</time>
      </div>
      <nav aria-label="Estações" className="flex gap-2 overflow-x-auto">
        {[{ id: null, name: 'Todos' }, ...stations].map(({ id, name }) => (
          <Button
            key={id}
            size="lg"
            variant={id === stationId ? 'primary' : 'secondary'}
            aria-pressed={id === stationId}
            className={id === stationId ? 'bg-info hover:bg-info' : undefined}
            onClick={() => props.onChooseStation(id)}
          >
            {name}
          </Button>
        ))}
      </nav>
    </header>
  );
}
