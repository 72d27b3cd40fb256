export const WEEKDAYS = ['seg', 'ter', 'qua', 'qui', 'sex', 'sab', 'dom'] as const;
export type Weekday = (typeof WEEKDAYS)[number];

/** Times as "HH:MM" in local time. A `close` before `open` is after midnight. Equal times mean all day. */
export interface DayHours {
  open: string;
  close: string;
  active: boolean;
}

/** A missing day is closed. But if all days are missing, the restaurant is always open. */
export type OpeningHours = Partial<Record<Weekday, DayHours>>;
