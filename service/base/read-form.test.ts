import { parse } from 'node:querystring';
import { expect, test } from 'vitest';
import { readForm } from './read-form.ts';

test.each(['a=1&b=%C3%B6%20+x&c', 'a==&b=100%&c=%zz%4&&=x', '', 'a=%F0%9F%98%80&__proto__=1', 'a%3Db=%26'])(
  'reads %j as the platform does',
  async (text) => expect({ ...(await readForm(Buffer.from(text), 100)) }).toEqual({ ...parse(text) }),
);

test('while a page of many megabytes is read, others have their turn', async () => {
  const page = '<property name="a">öé</property>'.repeat(400_000);
  const body = Buffer.from(`c0-id=0&c0-param0=${encodeURIComponent(page)}&rest=1`);
  let [turns, isOver] = [0, false];
  const count = () => {
    turns++;
    if (!isOver) setImmediate(count);
  };
  setImmediate(count);
  const { 'c0-param0': read, rest } = await readForm(body, 2);
  isOver = true;
  expect([read === page, rest]).toEqual([true, undefined]);
  expect(turns).toBeGreaterThan(20);
});
