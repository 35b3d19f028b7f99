const clocks = new Map<string, Intl.DateTimeFormat | undefined>();

/** The milliseconds by which the clocks of a named zone are ahead of UTC at a moment; undefined for an unknown zone. */
export function zoneOffset(timeZone: string, moment: number): number | undefined {
  if (!clocks.has(timeZone)) clocks.set(timeZone, clockOf(timeZone));
  const text = Number.isNaN(moment) ? undefined : clocks.get(timeZone)?.format(moment);
  if (!text) return undefined;
  const [, sign, hours = 0, minutes = 0, seconds = 0] = /GMT([+-])(\d+):(\d+)(?::(\d+))?/.exec(text) ?? [];
  return (sign === '-' ? -1000 : 1000) * (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds));
}

/** The same for a time that the clocks there show, given as if it were in UTC. */
export function clockOffset(timeZone: string, clock: number): number | undefined {
  const near = zoneOffset(timeZone, clock);
  return near === undefined ? undefined : zoneOffset(timeZone, clock - near);
}

function clockOf(timeZone: string): Intl.DateTimeFormat | undefined {
  try {
    return new Intl.DateTimeFormat('en-US', { timeZone, timeZoneName: 'longOffset' });
  } catch {
    return undefined;
  }
}
