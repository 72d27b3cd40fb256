import { type DayHours, type OpeningHours, type Weekday, WEEKDAYS } from '@shared/types/opening-hours';
import { isRecord, parseJson } from '@shared/utils/json';

interface Shift {
  start: number;
  end: number;
}

export function readHours(stored: string | null | undefined): OpeningHours {
  const hours = parseJson(stored);
  return isRecord(hours) ? hours : {};
}

export function isOpenAt(hours: OpeningHours, now: Date): boolean {
  if (Object.keys(hours).length === 0) return true;
  const minute = now.getHours() * 60 + now.getMinutes();
  const today = shiftOf(hours, now.getDay());
  if (today && isDuring(today, minute)) return true;
  // Friday's hours may end at 02:00 on Saturday.
  const yesterday = shiftOf(hours, now.getDay() + 6);
  return yesterday !== undefined && yesterday.end < yesterday.start && minute < yesterday.end;
}

/** `end < start` means that the restaurant closes after midnight. Equal times mean that it is open all day. */
const isDuring = ({ start, end }: Shift, minute: number): boolean =>
  start === end || (minute >= start && (minute < end || end < start));

/** The week's opening hours as text, such as "Seg-Sex: 11:00-22:00 | Sab,Dom: 11:00-23:00". */
export function scheduleText(hours: OpeningHours): string {
  const groups: { days: Weekday[]; time: string }[] = [];
  for (const day of WEEKDAYS) {
    const time = timeOf(hours[day]);
    const last = groups.at(-1);
    if (last?.time === time) last.days.push(day);
    else groups.push({ days: [day], time });
  }
  return groups.map(({ days, time }) => `${labelOf(days)}: ${time}`).join(' | ');
}

/** The opening hours of a day. `weekday` is 0 for Sunday. Undefined if the restaurant is closed. */
function shiftOf(hours: OpeningHours, weekday: number): Shift | undefined {
  const day = hours[WEEKDAYS[(weekday + 6) % 7]!];
  if (!day || day.active === false || !day.open || !day.close) return undefined;
  return { start: minutesOf(day.open), end: minutesOf(day.close) };
}

function minutesOf(time: string): number {
  const [hours = 0, minutes = 0] = time.split(':').map(Number);
  return hours * 60 + minutes;
}

const timeOf = (day: DayHours | undefined): string =>
  !day || day.active === false ? 'Fechado' : `${day.open}-${day.close}`;

function labelOf(days: Weekday[]): string {
  const names = days.map((day) => day[0]!.toUpperCase() + day.slice(1));
  return names.length >= 3 ? `${names[0]}-${names.at(-1)}` : names.join(',');
}
