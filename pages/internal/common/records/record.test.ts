/*
 * Checks the record factory on a small sample class, then runs the same smoke test over the record
 * classes that the modules of this folder export. The sample covers plain fields, a list, an `own`
 * field, a converting field and a derived value. The smoke test finds its classes by export name,
 * so a new record is covered once its name fits the pattern.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { QZ_UserSession } from '../QZ_UserSession.ts';
import { Field, list, nullText, own, record } from './record.ts';

afterEach(() => {
  vi.restoreAllMocks();
});

class Lamp extends record(
  { name: nullText, watts: 40, rooms: list<string>(), owner: own('Ann'), hours: new Field(0, (given: number) => given * 2) },
  { label: ({ name, watts }) => `${name?.trim()} ${watts}` },
) {}

test('a record starts with its own first values and takes exactly its fields from a source', () => {
  const source = { name: 'Desk', rooms: ['study'], owner: 'Bob', hours: 4, other: 1 };
  // Pushing to one record's list must not show in the next one.
  new Lamp().rooms.push('hall');
  expect({ ...new Lamp() }).toStrictEqual({ name: null, watts: 40, rooms: [], owner: 'Ann', hours: 0 });
  // `watts` is missing in the source and so becomes undefined, `hours` is doubled from 4 to 8, and
  // `other` is dropped.
  expect({ ...new Lamp().cast(source) }).toStrictEqual({ name: 'Desk', watts: undefined, rooms: ['study'], owner: 'Ann', hours: 8 });
});

test('a derived value follows the fields, whatever is assigned to it, and is missing when it cannot be read', () => {
  const lamp = Object.assign(new Lamp(), { name: 'Desk', label: 'Other' });
  lamp.watts = 60;
  expect(lamp.label).toBe('Desk 60');

  const report = vi.spyOn(console, 'error').mockReturnValue();
  // A number has no `trim`, so the derivation throws; the getter logs that and returns undefined.
  Object.assign(lamp, { name: 7 });
  expect(lamp.label).toBeUndefined();
  expect(report).toHaveBeenCalledOnce();
});

const files = import.meta.glob<Record<string, unknown>>(['./*.ts', '!./*.test.ts'], { eager: true });
const records = Object.values(files)
  .flatMap((file) => Object.entries(file))
  .filter(([name]) => /^(QZ_|User)/.test(name)) as [string, typeof Lamp][];

// The notice records read these globals while they are constructed.
beforeEach(() => {
  globalThis.qz_main = {};
  QZ_UserSession.setUser({ username: 'ann@example.com', firstName: 'Ann' });
});

test.each(records)('%s shows itself without an error while it is empty and after an empty or a broken answer', (_name, Kind) => {
  // Getters swallow their errors and only log them, so the log is what shows a failure.
  const report = vi.spyOn(console, 'error');
  const fields = Object.keys(new Kind());
  const broken = Object.fromEntries(fields.map((name) => [name, 'broken']));
  const none = Object.fromEntries(fields.map((name) => [name, null]));
  for (const shown of [new Kind(), new Kind().cast({}), new Kind().cast(none as object), new Kind().cast(broken as object)]) {
    // Derived values are getters on a prototype, not own keys of the record, so the chain is
    // walked up to `Object.prototype`.
    for (let level = Object.getPrototypeOf(shown); level !== Object.prototype; level = Object.getPrototypeOf(level)) {
      for (const name of Object.getOwnPropertyNames(level)) Reflect.get(shown, name);
    }
  }
  expect(report).not.toHaveBeenCalled();
});
