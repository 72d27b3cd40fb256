import type { Tone } from '@renderer/ui';
import type { DiningTable } from '@shared/types/records';

type TableStatus = DiningTable['status'];

export const TABLE_STATUS_LABELS: Readonly<Record<TableStatus, string>> = {
  available: 'Disponível',
  occupied: 'Ocupada',
  reserved: 'Reservada',
  cleaning: 'Limpeza',
};

export const TABLE_STATUS_STYLES: Readonly<Record<TableStatus, Tone>> = {
  available: 'success',
  occupied: 'danger',
  reserved: 'warning',
  cleaning: 'info',
};
