// A coding agent that does as the words of its prompt say, one sentence after the other. Plainly a fixture.
import { execSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Readable, Writable } from 'node:stream';
import { agent, methods, ndJsonStream, PROTOCOL_VERSION } from '@agentclientprotocol/sdk';

/**
 * `isAllowed` goes by the id `no` alone, so another refusing option would have to be added there.
 * Nothing is remembered after "Always allow": the next call asks again.
 */
const options = [
  { optionId: 'once', name: 'Allow', kind: /** @type {const} */ ('allow_once') },
  { optionId: 'always', name: 'Always allow', kind: /** @type {const} */ ('allow_always') },
  { optionId: 'no', name: 'Reject', kind: /** @type {const} */ ('reject_once') },
];
const commands = [
  { name: 'review', description: 'Reviews what has changed (project)' },
  { name: 'init', description: 'Describes the repository' },
];

/** @type {Map<string, AbortController>} */
const turns = new Map();
const folder = process.cwd();
/**
 * Counts through all sessions of this process. With the process id it makes ids such as c4711-1
 * and c4711-2, which stay apart also when several agents run at once.
 */
let calls = 0;

agent({ name: 'Scripted coder' })
  .onRequest(methods.agent.initialize, () => ({
    protocolVersion: PROTOCOL_VERSION,
    agentInfo: { name: 'scripted', title: 'Scripted coder', version: '1' },
    agentCapabilities: { loadSession: false, mcpCapabilities: { http: true }, sessionCapabilities: { resume: {} } },
  }))
  .onRequest(methods.agent.session.new, ({ client }) => {
    const sessionId = `s${process.pid}`;
    offer(client, sessionId);
    return { sessionId };
  })
  .onRequest(methods.agent.session.resume, ({ client, params }) => {
    // Nothing is looked up: any id is taken, and the commands are offered again under it.
    offer(client, params.sessionId);
    return {};
  })
  .onNotification(methods.agent.session.cancel, ({ params }) => turns.get(params.sessionId)?.abort())
  .onRequest(methods.agent.session.prompt, async ({ client, params: { sessionId, prompt } }) => {
    // Each prompt gets its own controller, kept under its session, where a cancel that arrives
    // during the turn finds it.
    const turn = new AbortController();
    turns.set(sessionId, turn);
    const words = prompt.flatMap((part) => (part.type === 'text' ? part.text : [])).join('');
    // Only the words before the board items are obeyed. `words` keeps everything, for a sentence
    // that mentions the context.
    const told = words.split('\n\nBoard items in context')[0] ?? '';
    // A stop splits only before white space: "Write a.txt: hi. Wait." gives "Write a.txt: hi" and
    // "Wait.", and the dot in the file name stays.
    for (const sentence of told.split(/[.!]\s+/).filter(Boolean)) {
      // A cancel is noticed between sentences. A step that has begun goes on, except waiting,
      // which listens to the signal itself.
      if (turn.signal.aborted) break;
      await act(client, sessionId, sentence, words, turn.signal);
    }
    return { stopReason: turn.signal.aborted ? 'cancelled' : 'end_turn' };
  })
  .connect(
    ndJsonStream(
      /** @type {WritableStream<Uint8Array>} */ (Writable.toWeb(process.stdout)),
      /** @type {ReadableStream<Uint8Array>} */ (/** @type {unknown} */ (Readable.toWeb(process.stdin))),
    ),
  );

/** @typedef {import('@agentclientprotocol/sdk').AgentContext} Client */

/** @param {Client} client @param {string} sessionId */
function offer(client, sessionId) {
  // Sent a little later, so that the answer to the request goes out before an update that names
  // its session.
  setTimeout(() => tell(client, sessionId, { sessionUpdate: 'available_commands_update', availableCommands: commands }), 20);
}

/** @param {Client} client @param {string} sessionId @param {import('@agentclientprotocol/sdk').SessionUpdate} update */
const tell = (client, sessionId, update) => client.notify(methods.client.session.update, { sessionId, update });

/** @param {Client} client @param {string} sessionId @param {string} text */
async function say(client, sessionId, text) {
  // Sends word by word, as a model streams: "You said: hi. " becomes "You ", "said: " and "hi. ".
  // Awaiting each part keeps their order.
  for (const part of text.match(/\S+\s*/g) ?? [])
    await tell(client, sessionId, { sessionUpdate: 'agent_message_chunk', content: { type: 'text', text: part } });
}

/** @param {Client} client @param {string} sessionId @param {import('@agentclientprotocol/sdk').ToolCallUpdate} toolCall */
async function isAllowed(client, sessionId, toolCall) {
  // The call is announced as pending first, so the client knows its id when the request for
  // permission names it.
  await tell(client, sessionId, /** @type {never} */ ({ sessionUpdate: 'tool_call', status: 'pending', ...toolCall }));
  const asked = client.request(methods.client.session.requestPermission, { sessionId, toolCall, options: [...options] });
  const { outcome } = /** @type {import('@agentclientprotocol/sdk').RequestPermissionResponse} */ (await asked);
  // A cancelled request has no chosen option and counts as a refusal.
  return outcome.outcome === 'selected' && outcome.optionId !== 'no';
}

/** @param {Client} client @param {string} sessionId @param {string} sentence @param {string} words @param {AbortSignal} signal */
async function act(client, sessionId, sentence, words, signal) {
  // All three patterns are tried, and the first that matches wins in the order run, plan, file. So
  // "Write a.txt: plan: rest" is taken as a plan, not as a file.
  const [, run] = /run `(.+)`/i.exec(sentence) ?? [];
  const [, plan] = /plan: (.+)/i.exec(sentence) ?? [];
  const [, file, text = ''] = /(?:write|patch) (\S+): (.*)/i.exec(sentence) ?? [];
  if (run) {
    const toolCall = {
      toolCallId: `c${process.pid}-${++calls}`,
      title: run,
      kind: /** @type {const} */ ('execute'),
      rawInput: { command: run },
    };
    const mayGoOn = await isAllowed(client, sessionId, toolCall);
    // What the command prints is caught here and does not mix with the protocol on standard
    // output. The process stands still until the command ends, so no cancel is handled meanwhile.
    const output = mayGoOn ? execSync(run, { cwd: folder, encoding: 'utf8' }) : '';
    await tell(client, sessionId, {
      ...{ sessionUpdate: 'tool_call_update', toolCallId: toolCall.toolCallId, status: mayGoOn ? 'completed' : 'failed' },
      content: [{ type: 'content', content: { type: 'text', text: output } }],
    });
  } else if (plan) {
    // A plan changes no file. The answer to it decides only which sentence follows.
    const toolCall = { toolCallId: `c${process.pid}-${++calls}`, title: 'Ready to code?', kind: /** @type {const} */ ('switch_mode') };
    const mayGoOn = await isAllowed(client, sessionId, { ...toolCall, rawInput: { plan } });
    await say(client, sessionId, mayGoOn ? 'I begin. ' : 'I plan on. ');
  } else if (file) {
    const path = join(folder, file);
    // A file that cannot be read, such as a new one, counts as empty, and the diff then shows all
    // its text as added.
    let oldText = '';
    try {
      oldText = readFileSync(path, 'utf8');
    } catch {}
    // The diff is told before the file is written, so the user decides while the old text is still
    // in place. For "patch a.txt: hi" it is left out, and only the title names the file.
    const named = { locations: [{ path }], content: [{ type: /** @type {const} */ ('diff'), path, oldText, newText: text }] };
    const toolCall = {
      ...{ toolCallId: `c${process.pid}-${++calls}`, title: `Write ${file}`, kind: /** @type {const} */ ('edit') },
      // Some agents do not say which file a patch is for.
      ...(!/patch/i.test(sentence) && named),
    };
    const mayGoOn = await isAllowed(client, sessionId, toolCall);
    if (mayGoOn) writeFileSync(path, text);
    await tell(client, sessionId, {
      ...{ sessionUpdate: 'tool_call_update', toolCallId: toolCall.toolCallId, status: mayGoOn ? 'completed' : 'failed' },
    });
  } else if (/^(?:\w+ ?\w*: )?ask/i.test(sentence)) {
    // The turn rests until the form is answered. A sentence gets here when it begins with "ask",
    // also after a short name, as in "Grace: ask".
    const answer = await client.request(methods.client.elicitation.create, {
      ...{ mode: 'form', sessionId, message: 'Which framework shall the test use?' },
      requestedSchema: {
        type: 'object',
        properties: {
          framework: {
            ...{ type: 'string', title: 'Framework' },
            oneOf: [
              { const: 'vitest', title: 'Vitest', description: 'What the project has already' },
              { const: 'node', title: 'node:test' },
            ],
          },
        },
      },
    });
    // Shows the form's content, such as {"framework":"node"}, or the whole answer when it has
    // none. `Object` keeps an empty answer from throwing.
    await say(client, sessionId, `You want ${JSON.stringify(Object(answer).content ?? answer)}. `);
  } else if (/wait/i.test(sentence)) {
    // Ends after four seconds or as soon as the turn is cancelled. The loop over the sentences
    // then stops, and the turn is reported as cancelled.
    await new Promise((resolve) => {
      const timer = setTimeout(resolve, 4000);
      signal.addEventListener('abort', () => resolve(clearTimeout(timer)));
    });
  } else await say(client, sessionId, `You said: ${/context/.test(sentence) ? words : sentence}. `);
}
