/*
 * Checks which pairs of versions bring a warning, and how it begins.
 */
import { expect, test } from 'vitest';
import { whyVersionsDiffer } from './service-about.ts';

test.each([
  ['1.2.3', '1.2.0', ''],
  ['1.2.3', '1.10.0', ''],
  ['1.10.0', '1.9.9', "Your team's service is older"],
  ['2.0.0', '1.9.9', "Your team's service is older"],
  ['1.9.0', '2.0.0', 'This Quazel is too old'],
])('an application %s at a service %s: "%s"', (application, service, answer) => {
  expect(whyVersionsDiffer(application, service)).toMatch(answer && new RegExp(`^${answer}`));
  // `toMatch('')` accepts any message, so only this line notices a warning where the two fit.
  expect(whyVersionsDiffer(application, service) === '').toBe(answer === '');
});
