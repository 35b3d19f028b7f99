import { onTestFinished, vi } from 'vitest';
import { decodeValue, encodeValue } from '#contract/remote-call.ts';

/**
 * Fakes the service for page tests: answers manager calls by the name of their method, and other addresses by how they end. Returns the
 * calls made.
 */
export function fakeService(methods: Record<string, (...values: never[]) => unknown>, files: Record<string, string> = {}): unknown[][] {
  const calls: unknown[][] = [];
  const answer = async (form: URLSearchParams, id: number) => {
    const method = form.get(`c${id}-methodName`) ?? '';
    const values = [...form].filter(([name]) => name.startsWith(`c${id}-param`)).map(([, value]) => decodeValue(value));
    calls.push([method, ...values]);
    return { id: String(id), result: await methods[method]?.(...(values as never[])) };
  };
  const spy = vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, { body } = {}) => {
    if (body instanceof URLSearchParams) {
      return new Response(
        encodeValue(await Promise.all(Array.from({ length: Number(body.get('callCount')) }, (_, id) => answer(body, id)))),
      );
    }
    const [, text] = Object.entries(files).find(([ending]) => String(address).endsWith(ending)) ?? [];
    return new Response(text, { status: text === undefined ? 404 : 200 });
  });
  onTestFinished(() => spy.mockRestore());
  return calls;
}
