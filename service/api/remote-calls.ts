/*
 * Runs a batch of calls that arrives as one form post, and answers with one encoded list of
 * replies in the same order. The fields of a call share a prefix, c0 for the first and c1 for the
 * second, which leads from its names to its parameters. A call that fails becomes a reply with an
 * error, so those after it still run.
 */
import type { FastifyInstance } from 'fastify';
import { type CallReply, decodeValue, encodeValue } from '../../contract/remote-call.ts';
import { runCall } from '../managers/manager.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';

/** Each `managers/QZ_Name.ts` exports the object QZ_Name. */
const managers = new Map(
  Object.values(import.meta.glob<Record<string, object>>('../managers/QZ_*.ts', { eager: true }))
    .flatMap((module) => Object.entries(module))
    .map(([name, manager]) => [name, new Map<string, unknown>(Object.entries(manager))]),
);

/** Answers the batches of `remote.ts`: each call by itself, one after another. */
export function addRemoteCalls(server: FastifyInstance, service: Service): void {
  server.post<{ Body: URLSearchParams }>('/remote/plain/:call', async ({ body }, reply) => {
    const replies: CallReply[] = [];
    // The count of replies is also the number of the next call: with c0-id and c1-id it answers
    // two and stops at c2-id. A gap in the numbers ends the batch.
    while (body.has(`c${replies.length}-id`)) replies.push(await answer(service, body, `c${replies.length}`));
    return reply.type('application/json').send(encodeValue(replies));
  });
}

async function answer(service: Service, form: URLSearchParams, prefix: string): Promise<CallReply> {
  const id = form.get(`${prefix}-id`) ?? '';
  const [manager, method] = [form.get(`${prefix}-scriptName`) ?? '', form.get(`${prefix}-methodName`) ?? ''];
  try {
    // The maps hold own entries alone, so a name such as constructor is refused instead of finding
    // something inherited.
    const call = managers.get(manager)?.get(method);
    if (!call) throw new Refusal(`The service has no ${manager}.${method}.`);
    // JSON would leave an undefined result out, and a reply without one counts as failed.
    return { id, result: (await runCall(service, call, readValues(form, prefix))) ?? null };
  } catch (error) {
    if (error instanceof Refusal) return { id, error: error.message };
    service.report(`${manager}.${method} failed, called by ${form.get('page')}: ${error instanceof Error ? error.stack : error}`);
    return { id, error: 'The service could not do this.' };
  }
}

function readValues(form: URLSearchParams, prefix: string): unknown[] {
  const values: unknown[] = [];
  // Compared with null, as an empty text still counts as a parameter.
  for (let text = form.get(`${prefix}-param0`); text !== null; text = form.get(`${prefix}-param${values.length}`))
    values.push(decodeValue(text));
  return values;
}
