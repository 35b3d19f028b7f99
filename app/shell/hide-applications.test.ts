/*
 * Runs the osascript source in a Node context with simulated AppKit objects, and compares the
 * calls it makes, in order.
 */
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { hidingScript } from './hide-applications.ts';

test.each([
  ['own', ['hide 7']],
  ['others', ['hide 8', 'hide 9']],
  ['none', ['unhide 7', 'unhide 8', 'unhide 9']],
])('with "%s" hidden, what works in the background is left alone', (hidden, done) => {
  const calls: string[] = [];
  const application = (processIdentifier: number, activationPolicy = 0) => ({
    processIdentifier,
    activationPolicy,
    // A getter, since the script calls the method merely by reading its name.
    get hide() {
      return calls.push(`hide ${processIdentifier}`);
    },
    get unhide() {
      return calls.push(`unhide ${processIdentifier}`);
    },
  });
  // Process 7 is the browser given to `run`; 10 has policy 1, so every mode skips it.
  const runningApplications = [application(7), application(8), application(9), application(10, 1)];
  const mac = {
    ObjC: { import: () => {}, unwrap: (list: unknown) => list },
    $: { NSWorkspace: { sharedWorkspace: { runningApplications } } },
  };
  runInNewContext(`${hidingScript}\nrun(['${hidden}', '7'])`, mac);
  expect(calls).toEqual(done);
});
