export const WEEKDAYS = ['seg', 'ter', 'qua', 'qui', 'sex', 'sab', 'dom'] as const;
export type Weekday = (typeof WEEKDAYS)[number];

/** Times are "HH:MM", local. A `close` before `open` runs past midnight; one equal to it means the whole day. */
export interface DayHours {
  open: string;
  close: string;
  active: boolean;
}

/** A missing day is closed, but a record without any day means that no hours are set: always open. */
export type OpeningHours = Partial<Record<Weekday, DayHours>>;
