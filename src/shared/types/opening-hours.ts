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
 * The restaurant is closed on a day that is missing. An empty record means that no hours are set: it is always open.
 */
export type OpeningHours = Partial<Record<Weekday, DayHours>>;
