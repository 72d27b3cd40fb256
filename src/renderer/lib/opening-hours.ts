import { type DayHours, type OpeningHours, WEEKDAYS, type Weekday } from '@shared/types/opening-hours';

export type WeekHours = Record<Weekday, DayHours>;

/** What a day shows until somebody sets it. */
export const DEFAULT_DAY: DayHours = { open: '11:00', close: '22:00', active: true };

/** All seven days of the stored hours; days and times that are missing there get the default ones. */
export function readWeek(stored: string | null | undefined): WeekHours {
  const hours = parseHours(stored);
  const days = WEEKDAYS.map((day) => {
    const { open, close, active } = hours[day] ?? DEFAULT_DAY;
    return [day, { open: open || DEFAULT_DAY.open, close: close || DEFAULT_DAY.close, active: active !== false }];
  });
  return Object.fromEntries(days) as WeekHours;
}

function parseHours(stored: string | null | undefined): OpeningHours {
  try {
    return (JSON.parse(stored || '{}') as OpeningHours | null) ?? {};
  } catch {
    return {};
  }
}

/** "1830", "18:30", "930" and "9" are times; "25" and "1890" are none. */
export function parseTime(typed: string): string | undefined {
  const [, hours, minutes = '00'] = /^(\d{1,2}):?(\d\d)?$/.exec(typed.trim()) ?? [];
  if (!hours || Number(hours) > 23 || Number(minutes) > 59) return undefined;
  return `${hours.padStart(2, '0')}:${minutes}`;
}
