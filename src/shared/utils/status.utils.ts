const STATUS_RANK: Record<string, number> = {
  new: 0,
  confirmed: 1,
  preparing: 2,
  ready: 3,
  delivering: 4,
  delivered: 5,
  cancelled: 6,
};

/** Whether an order may go from one status to another: forward only, and never out of a final one. */
export function isStatusAdvance(current: string, next: string): boolean {
  if (isFinalStatus(current) || next === current) return false;
  if (next === 'cancelled') return true;
  const from = rank(current);
  const to = rank(next);
  return from !== undefined && to !== undefined && to > from;
}

export const isFinalStatus = (status: string): boolean => status === 'delivered' || status === 'cancelled';

// Only own keys: a status called "constructor" has no rank.
const rank = (status: string): number | undefined =>
  Object.hasOwn(STATUS_RANK, status) ? STATUS_RANK[status] : undefined;
