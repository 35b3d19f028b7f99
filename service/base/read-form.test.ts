import { parse } from 'node:querystring';
import { expect, test } from 'vitest';
import { readForm } from './read-form.ts';

test.each(['a=1&b=%C3%B6%20+x&c', 'a==&b=100%&c=%zz%4&&=x', '', 'a=%F0%9F%98%80&__proto__=1', 'a%3Db=%26'])(
  'reads %j as the platform does',
  async (text) => expect({ ...(await readForm(Buffer.from(text), 100)) }).toEqual({ ...parse(text) }),
);

/** What this process has worked, in milliseconds: a busy machine does not count. */
const worked = () => {
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
};

test('a page of many megabytes holds up nobody', { retry: 4 }, async () => {
  const page = '<property name="a">öé</property>'.repeat(400_000);
  const body = Buffer.from(`c0-id=0&c0-param0=${encodeURIComponent(page)}&rest=1`);
  let [last, longest] = [worked(), 0];
  const clock = setInterval(() => {
    longest = Math.max(longest, worked() - last);
    last = worked();
  }, 1);
  const { 'c0-param0': read, rest } = await readForm(body, 2);
  clearInterval(clock);
  expect([read === page, rest]).toEqual([true, undefined]);
  expect(longest).toBeLessThan(250);
});
