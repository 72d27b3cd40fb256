export const WEEKDAYS = ['seg', 'ter', 'qua', 'qui', 'sex', 'sab', 'dom'] as const;
export type Weekday = (typeof WEEKDAYS)[number];

/**
 * One weekday's opening hours, as "HH:MM" in local time. If `close` is earlier than `open`, the restaurant closes after
 * midnight. If both are equal, it is open all day.
 */
export interface DayHours {
  open: string;
  close: string;
  active: boolean;
}

/**
 * Opening hours by weekday. On a day that is missing, the restaurant is closed. If all days are missing, no hours are
 * set, and the restaurant is always open.
 */
export type OpeningHours = Partial<Record<Weekday, DayHours>>;
