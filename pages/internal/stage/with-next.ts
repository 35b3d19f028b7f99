/** What is selected once the next of all things has joined it, with -1 the one before. The way back takes them out again, as in a text. */
export function withNext<Thing>(all: readonly Thing[], selected: readonly Thing[], step: 1 | -1): readonly Thing[] {
  const last = selected.at(-1);
  const at = last === undefined ? -1 : all.indexOf(last);
  const next = all.at(at < 0 && step < 0 ? -1 : (at + step) % all.length);
  if (next === undefined) return selected;
  return selected.at(-2) === next ? selected.slice(0, -1) : [...selected.filter((each) => each !== next), next];
}
