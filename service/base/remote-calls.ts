import { setImmediate as letOthersIn } from 'node:timers/promises';
import type { FastifyInstance } from 'fastify';
import { type CallReply, decodeValue, encodeValue, mostCalls } from '#contract/remote-call.ts';
import { Refusal, sentenceOf } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import type { Caller } from './Caller.ts';
import { giveFileKey } from './file-key.ts';
import { greet } from './guest.ts';
import { parseJSON } from './parse-json.ts';
import { callerOf, readFields } from './requests.ts';
import { type Entrance, notUnderstood } from './rights.ts';

type Form = Record<string, unknown>;

/** In characters. A short batch can ask for much, and needs no account. */
const largestAnswerToNobody = 16 * 2 ** 20;
const tooMuch = 'This batch asks for too much at once.';

/** Answers the batches of `remote.ts`: each call by itself, one after another. */
export function addRemoteCalls(server: FastifyInstance, service: Service): void {
  server.post('/remote/plain/:call', async (request, reply) => {
    const caller = callerOf(service, request);
    const form = await readFields(request, caller);
    if (caller) giveFileKey(reply, caller);
    greet(reply, request);
    if (`c${mostCalls}-id` in form) throw new Refusal(`A batch holds at most ${mostCalls} calls.`, 413);
    const replies: string[] = [];
    let room = caller ? Number.POSITIVE_INFINITY : largestAnswerToNobody;
    while (replies.length < mostCalls && `c${replies.length}-id` in form) {
      if (replies.length > 0) await letOthersIn();
      // An earlier call of the batch may have ended the sign-in.
      const text = encodeValue(
        await answer(service, callerOf(service, request), form, `c${replies.length}`, room > 0, request.headers.cookie),
      );
      replies.push(text);
      room -= text.length;
    }
    return reply.type('application/json').send(`[${replies.join()}]`);
  });
}

async function answer(
  service: Service,
  caller: Caller | undefined,
  form: Form,
  prefix: string,
  hasRoom: boolean,
  cookies?: string,
): Promise<CallReply> {
  const read = (field: string) => (typeof form[field] === 'string' ? form[field].slice(0, 200) : '');
  const id = read(`${prefix}-id`);
  const name = `${read(`${prefix}-scriptName`)}.${read(`${prefix}-methodName`)}`;
  try {
    const call = service.registry.calls.get(name);
    if (!call) throw new Refusal(`The service has no ${name}.`);
    if (!hasRoom) throw new Refusal(tooMuch);
    call.admit(caller);
    // JSON would leave an undefined result out, and a reply without one counts as failed.
    return { id, result: (await call.run(service, caller, readArguments(call, form, prefix), undefined, cookies)) ?? null };
  } catch (error) {
    if (error instanceof Refusal) return { id, error: error.message };
    service.report(`${name} failed, called by ${JSON.stringify(read('page'))}: ${error instanceof Error ? error.stack : error}`);
    return { id, error: sentenceOf(error) };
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
