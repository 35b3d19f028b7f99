/*
 * Answers a board's socket command about connected apps: which ones the user has, the content of
 * one for a prompt, or a step of signing in. The handler returns nothing at once. `tell` sends the
 * answer on the same socket when the promise settles, with the call's type and `reqid`, so that
 * the asker can match it to its call.
 */
import { type ConnectorAnswer, connectorCall } from '#contract/rooms/connected-apps.ts';
import { Apps } from '../automations/apps.ts';
import type { Caller } from '../base/Caller.ts';
import { command, type Manager } from '../base/manager.ts';
import { readForPrompt } from '../connectors/read-for-prompt.ts';
import { signingIn } from '../connectors/signing-in.ts';
import { Refusal, sentenceOf } from '../Refusal.ts';

type Answer = Omit<ConnectorAnswer, 'cmd' | 'calltype' | 'reqid'>;

/** The apps of whoever asks, for the prompts of a board. */
async function answerTo(caller: Caller, call: ReturnType<typeof connectorCall.parse>): Promise<Answer> {
  const { service, user } = caller;
  if (call.calltype === 'list') return { apps: service.use(Apps).listFor(user) };
  if (call.calltype === 'read') return { content: await readForPrompt(caller, call.data) };
  // The two types above have returned by now, so the rest must be keys of `signingIn`. The
  // compiler cannot pair each key with its data, hence the cast.
  return signingIn[call.calltype](caller, call.data as never);
}

export default {
  commands: {
    // Reviewers have apps too.
    connectormanager: command('Reviewer', connectorCall, ({ service }, socket, { cmd, ...call }) => {
      const { calltype, data } = call;
      const tell = (answer: Answer) =>
        service.rooms.answer<ConnectorAnswer>(socket, { cmd: 'connectormanager', calltype, reqid: data.reqid, ...answer });
      answerTo(socket.data.caller, call).then(tell, (error) => {
        // A refusal is an ordinary answer, so only other errors are reported. The caller gets a
        // sentence either way.
        if (!(error instanceof Refusal)) service.report(`An app could not be asked: ${(error as Error).stack}`);
        tell({ error: sentenceOf(error) });
      });
      return undefined;
    }),
  },
} satisfies Manager;
