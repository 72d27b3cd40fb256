const STATUS_RANK: Record<string, number> = {
  new: 0,
  confirmed: 1,
  preparing: 2,
  ready: 3,
  delivering: 4,
  delivered: 5,
  cancelled: 6,
};

/**
 * True if an order's status may change from `current` to `next`. Orders only move forward, and a delivered or cancelled
 * order keeps its status.
 */
export function isStatusAdvance(current: string, next: string): boolean {
  if (isFinalStatus(current) || next === current) return false;
  if (next === 'cancelled') return true;
  const from = rank(current);
  const to = rank(next);
  return from !== undefined && to !== undefined && to > from;
}

export const isFinalStatus = (status: string): boolean => status === 'delivered' || status === 'cancelled';

// `hasOwn` is needed because every object inherits keys such as "constructor", which would count as a status.
const rank = (status: string): number | undefined =>
  Object.hasOwn(STATUS_RANK, status) ? STATUS_RANK[status] : undefined;
