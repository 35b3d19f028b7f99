/** How many calls of tools are allowed within the window, in milliseconds. */
const limit = 30;
const windowTime = 60_000;

export interface RateLimiter {
  /** Counts this many calls, all or none. The header fields say how many are left, and after a refusal when to come again. */
  take(calls: number): { readonly isRefused: boolean; readonly headers: Record<string, string> };
}

/** Counts in windows of a minute. Of the last one counts as much as still lies within the last minute. */
export function createDesktopRateLimiter(now = () => performance.now()): RateLimiter {
  let start = now();
  let [before, current] = [0, 0];

  const moveOn = (time: number) => {
    const passed = Math.floor((time - start) / windowTime);
    if (passed === 0) return;
    before = passed === 1 ? current : 0;
    current = 0;
    start += passed * windowTime;
  };
  const countAt = (time: number) => current + before * (1 - (time - start) / windowTime);
  /** When the next call passes, or without a need to wait the end of this window. */
  const freeAt = (time: number) => {
    const end = start + windowTime;
    if (countAt(time) < limit) return end;
    return current < limit ? end - (windowTime * (limit - current)) / before : end + windowTime * (1 - limit / current);
  };

  return {
    take(calls) {
      const time = now();
      moveOn(time);
      const isRefused = countAt(time) + calls - 1 >= limit;
      if (!isRefused) current += calls;
      // At that very moment the count has only reached the limit.
      const seconds = String(Math.floor((freeAt(time) - time) / 1000) + 1);
      const left = Math.max(0, Math.ceil(limit - countAt(time)));
      const headers = { 'RateLimit-Limit': String(limit), 'RateLimit-Remaining': String(left), 'RateLimit-Reset': seconds };
      return { isRefused, headers: isRefused ? { ...headers, 'Retry-After': seconds } : headers };
    },
  };
}
