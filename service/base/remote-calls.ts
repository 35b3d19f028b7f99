import { setImmediate as letOthersIn } from 'node:timers/promises';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { decodeValue, encodeValue, mostCalls } from '#contract/remote-call.ts';
import { Refusal, sentenceOf } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import { giveFileKey } from './file-key.ts';
import { greet } from './guest.ts';
import { parseJSON } from './parse-json.ts';
import { callerOf, largestBody, readRequestFields, sizeOfBody } from './requests.ts';
import { type Entrance, notUnderstood } from './rights.ts';
import { writeReply } from './written.ts';

type Form = Record<string, unknown>;

/** The largest answer to a batch without an account, in characters: a short batch can ask for much. */
const largestAnswerToNobody = 16 * 2 ** 20;

/** Answers the batches of `remote.ts`: each call by itself, one after another. */
export function addRemoteCalls(server: FastifyInstance, service: Service): void {
  server.post('/remote/plain/:call', { config: { isBatch: true } }, async (request, reply) => {
    const caller = callerOf(service, request);
    const most = caller ? largestBody.signedIn : largestBody.nobody;
    const sent = sizeOfBody(request, most);
    service.gate.holdContent(reply, caller, sent);
    const form = await readRequestFields(request, most);
    if (caller) giveFileKey(reply, caller);
    greet(reply, request);
    if (`c${mostCalls}-id` in form) throw new Refusal(`A batch holds at most ${mostCalls} calls.`, 413);
    const replies: string[] = [];
    let size = 0;
    while (replies.length < mostCalls && `c${replies.length}-id` in form) {
      if (replies.length > 0) await letOthersIn();
      const text = await answer(service, request, form, `c${replies.length}`, size);
      replies.push(text);
      size += text.length;
      service.gate.holdContent(reply, caller, sent + size);
      // Nobody waits for the answer any more.
      if (reply.raw.destroyed) return reply;
    }
    return reply.type('application/json').send(`[${replies.join()}]`);
  });
}

/** `size` is that of the answers before. */
async function answer(service: Service, request: FastifyRequest, form: Form, prefix: string, size: number): Promise<string> {
  const read = (field: string) => (typeof form[field] === 'string' ? form[field].slice(0, 200) : '');
  const id = read(`${prefix}-id`);
  const name = `${read(`${prefix}-scriptName`)}.${read(`${prefix}-methodName`)}`;
  try {
    await service.gate.enter(name);
    const call = service.registry.calls.get(name);
    if (!call) throw new Refusal(`The service has no ${name}.`);
    // An earlier call of the batch may have ended the sign-in.
    const caller = callerOf(service, request);
    if (!caller && size > largestAnswerToNobody) throw new Refusal('This batch asks for too much at once.');
    call.admit(caller);
    // JSON would leave an undefined result out, and a reply without one counts as failed.
    return writeReply(id, await call.run(service, caller, readArguments(call, form, prefix), undefined, request.headers.cookie));
  } catch (error) {
    if (error instanceof Refusal) return encodeValue({ id, error: error.message });
    // What still waited for its turn when the service ended finds no data.
    if (!service.lifetime.aborted)
      service.report(`${name} failed, called by ${JSON.stringify(read('page'))}: ${error instanceof Error ? error.stack : error}`);
    return encodeValue({ id, error: sentenceOf(error) });
  }
}

function readArguments({ shape }: Entrance, form: Form, prefix: string): Form {
  const named = Object.entries(shape.shape).map(([name, argument], position) => {
    const value = decode(form[`${prefix}-param${position}`] ?? 'null');
    // An argument that is left out travels as null.
    return [name, value === null && !argument.safeParse(null).success ? undefined : value];
  });
  return Object.fromEntries(named);
}

function decode(text: unknown): unknown {
  try {
    return decodeValue(String(text), parseJSON);
  } catch (error) {
    if (error instanceof Refusal) throw error;
    throw new Refusal(notUnderstood);
  }
}
