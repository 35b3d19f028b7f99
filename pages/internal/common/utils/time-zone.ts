/** `Temporal` knows it at once. `Intl` first reads its tables of all languages, for which a window stands still. */
export function ownTimeZone(): string {
  const { Temporal } = globalThis as { Temporal?: { Now: { timeZoneId(): string } } };
  return Temporal?.Now.timeZoneId() ?? Intl.DateTimeFormat().resolvedOptions().timeZone;
}
