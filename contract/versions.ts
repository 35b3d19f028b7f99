/** Dotted numbers, as 3.4.12. Such a text is also safe as the name of a folder. */
export function isVersionString(value: unknown): value is string {
  return typeof value === 'string' && /^\d+(\.\d+)*$/.test(value);
}

/** 1 when `a` is newer, -1 when it is older. A part counts by its leading digits, and as 0 without any. */
export function compareVersions(a?: string | null, b?: string | null): number {
  const [left, right] = [partsOf(a), partsOf(b)];
  for (let at = 0; at < Math.max(left.length, right.length); at++) {
    const difference = (left[at] ?? 0) - (right[at] ?? 0);
    if (difference) return Math.sign(difference);
  }
  return 0;
}

/** Whether a version is newer than the current one. Nothing is newer than an unknown version. */
export function isNewerVersion(candidate?: string | null, current?: string | null): boolean {
  return !!candidate && !!current && compareVersions(candidate, current) > 0;
}

const partsOf = (version?: string | null) =>
  String(version ?? '')
    .split('.')
    .map((part) => Number.parseInt(part, 10) || 0);
