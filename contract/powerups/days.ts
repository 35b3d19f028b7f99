const [quarterHour, dayLength] = [900_000, 86_400_000];

/** Days are counted from 1 January 1970, so that no change of the clocks gets between two of them. */
export const dayNumber = (local: Date): number => Math.floor((local.getTime() - local.getTimezoneOffset() * 60_000 + 60_000) / dayLength);

/** The midnight here that begins the day. */
export const midnightOf = (day: number): Date => new Date(1970, 0, 1 + day);

/**
 * The day that a stored text names, wherever it is read. It is stored as the instant of its writer's midnight, which lies within hours of
 * that day's midnight in UTC. Only zones that are a whole day apart share their midnights; there our own counts first.
 */
export function readDay(stored: unknown): number | undefined {
  if (typeof stored !== 'string' || !/^\d{4}-\d\d-\d\d/.test(stored)) return undefined;
  const written = Date.parse(stored.slice(0, 10)) / dayLength;
  const time = Date.parse(stored);
  if (Number.isNaN(time) || Number.isNaN(written)) return undefined;
  if (!stored.endsWith('Z') || time % quarterHour !== 0) return written;
  const here = dayNumber(new Date(time));
  return midnightOf(here).getTime() === time ? here : Math.floor((time + 55 * quarterHour) / dayLength);
}

export const storedDay = (day: number): string => midnightOf(day).toISOString();
