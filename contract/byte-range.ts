/** The part of a file that a `Range` header asks for. Nothing for several ranges, which get the whole file. */
export function readRange(header: string | undefined, size: number): { start: number; end: number } | undefined {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (first) return { start: Number(first), end: last ? Math.min(Number(last), size - 1) : size - 1 };
  return last ? { start: Math.max(size - Number(last), 0), end: size - 1 } : undefined;
}
