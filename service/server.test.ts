import { request } from 'node:http';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { callPath, decodeValue, encodeValue, proofOf, writeBatch } from '../contract/remote-call.ts';
import { startTestService } from './startTestService.ts';

let service: Awaited<ReturnType<typeof startTestService>>;

beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.close());

test('each call of a batch has a reply of its own', async () => {
  const user = await service.signUp('ada@example.com');
  const call = (method: string, ...values: unknown[]) => ({
    manager: 'QZ_AccountManager',
    method,
    values: values.map((value) => encodeValue(value)),
  });
  const body = writeBatch([call('get2FA', user), call('update2FA', user, 'yes'), call('toString', user), call('get2FA', user)], 'test');
  const response = await fetch(service.url + callPath('QZ_AccountManager', 'get2FA'), { method: 'POST', body, headers: proofOf(user) });
  expect(decodeValue(await response.text())).toEqual([
    { id: '0', result: false },
    { id: '1', error: 'The service cannot understand this request. (isOn)' },
    { id: '2', error: 'The service has no QZ_AccountManager.toString.' },
    { id: '3', result: false },
  ]);
});

test('only the pages of the application and of the service get an answer', async () => {
  const { port, host } = new URL(service.url);
  const cases: [Record<string, string>, number][] = [
    [{ host }, 404],
    [{ host, origin: `http://${host}` }, 404],
    [{ host, origin: 'http://app.localhost' }, 404],
    [{ host, origin: 'https://example.com' }, 403],
    [{ host, origin: 'null' }, 403],
    [{ host: `rebound.example.com:${port}` }, 403],
  ];
  for (const [headers, status] of cases) {
    const answered = new Promise((resolve, reject) =>
      request({ host: '127.0.0.1', port, path: '/files/none', headers }, (response) => resolve(response.resume().statusCode))
        .on('error', reject)
        .end(),
    );
    expect(await answered, JSON.stringify(headers)).toBe(status);
  }
});
