import type { DialogOperations } from '#contract/main/dialogs.ts';

type Answers = { [Kind in keyof DialogOperations]: Awaited<ReturnType<DialogOperations[Kind]>> };

/** An answer that the program which started the application gives in advance. */
export type ScriptedAnswer = { [Kind in keyof Answers]: { dialog: Kind; answer: Answers[Kind] } }[keyof Answers];

const scripted: ScriptedAnswer[] = [];

/** Takes answers to dialogs that the program which started the application gives in advance, and tells it when each lies ready, or all are forgotten. */
export function receiveScriptedAnswers(): void {
  process.on('message', (answer: ScriptedAnswer | 'forget') => {
    if (answer === 'forget') scripted.length = 0;
    else scripted.push(answer);
    process.send?.('ready');
  });
  // The channel alone does not keep the application running.
  process.channel?.unref();
}

/** The next answer for this kind of dialog; undefined leaves the dialog to the user. */
export function takeScriptedAnswer<Kind extends keyof Answers>(dialog: Kind): Answers[Kind] | undefined {
  const index = scripted.findIndex((each) => each.dialog === dialog);
  return index === -1 ? undefined : (scripted.splice(index, 1)[0]?.answer as Answers[Kind]);
}
