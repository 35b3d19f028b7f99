import { afterAll, vi } from 'vitest';

// The next test file runs in the same process, and finds the settings, the clock and the globals as they were.
const settings = { ...process.env };
afterAll(() => {
  vi.unstubAllEnvs().unstubAllGlobals().useRealTimers();
  for (const name of Object.keys(process.env)) if (!(name in settings)) delete process.env[name];
  Object.assign(process.env, settings);
});
