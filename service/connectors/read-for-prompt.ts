import type { App, AppQuery } from '#contract/automations/catalogue.ts';
import type { ReadStep } from '#contract/automations/record.ts';
import { filledWording } from '#contract/automations/words.ts';
import { cutTo } from '../ai/assistant/Memory.ts';
import { Credits } from '../ai/Credits.ts';
import { Requests } from '../ai/Requests.ts';
import { Apps, type Connector } from '../automations/apps.ts';
import { searchFor } from '../automations/drafting.ts';
import type { Caller } from '../base/Caller.ts';
import { Refusal } from '../Refusal.ts';

type Listing = Extract<ReadStep, { query: string }>;

/** In milliseconds. */
const patience = 110_000;
/** How much goes with a prompt, in tokens, where an agent of the user's own reads it. */
const usualRoom = 6000;

/** What an app holds about the words of a prompt. Where nothing is about them, it is the latest, and says so. */
export async function readForPrompt(
  caller: Caller,
  { appId: id, words, isTalk = false }: { readonly appId: string; readonly words: string; readonly isTalk?: boolean },
): Promise<string> {
  const { service, user } = caller;
  const connector = service.use(Apps).connected(user, id);
  const { app } = connector;
  const signal = AbortSignal.any([service.lifetime, AbortSignal.timeout(patience)]);
  const { model } = service.use(Requests);
  const [named, found, room] = await Promise.all([
    namedIn(connector, caller, words),
    // A user's own agent needs no model here, and a question that nobody can search for is still answered.
    chosenFor(caller, app, words),
    model.context({ signal }).then(
      (tokens) => tokens * 0.5,
      () => usualRoom,
    ),
  ]);
  const missed: string[] = [];
  let problem: Refusal | undefined;
  for (const read of listingsOf(app, named, found)) {
    try {
      const items = await connector.read(user, { when: { kind: 'manual' }, read, source: words, signal });
      const about = `${app.name}, ${saying(app, read)}`;
      if (items.length === 0) {
        missed.push(about);
        continue;
      }
      const none = missed.map((each) => `${each}: nothing was found.\n`).join('');
      const today = new Date().toISOString().slice(0, 10);
      return cutTo(room, `Today is ${today}.\n${none}${about}:\n\n${items.map(({ text }) => text).join('\n\n')}`);
    } catch (error) {
      if (!(error instanceof Refusal) || !connector.isConnected(user)) throw error;
      problem ??= error;
    }
  }
  if (problem && missed.length === 0) throw problem;
  if (missed.length === 0) {
    const which = app.pickers[0]?.name ?? 'thing';
    if (!isTalk) throw new Refusal(`Say which ${which} of ${app.name} you mean.`);
    return `Nothing was read of ${app.name}, as no ${which} is named. Where the question is about one, ask which.`;
  }
  return missed.map((each) => `${each}: nothing was found.`).join('\n');
}

/** The listings in the order in which they are tried. */
function listingsOf({ queries }: App, named: Listing | undefined, found: Listing | undefined): Listing[] {
  const text = found?.text;
  const others = text ? queries.filter(({ id, ask }) => ask && id !== found?.query).map(({ id }) => ({ query: id, text })) : [];
  const latest = queries.find(({ ask, pick }) => !ask && !pick);
  return [named, found, ...others, latest && latest.id !== found?.query ? { query: latest.id } : undefined].filter(
    (each) => each !== undefined,
  );
}

/** A page, a channel or a folder that the words call by its name, the longest name first. */
async function namedIn(connector: Connector, { user }: Caller, words: string): Promise<Listing | undefined> {
  const { queries, pickers } = connector.app;
  const isFlat = ({ pick }: AppQuery) => pick && !pickers.find(({ id }) => id === pick)?.levels;
  const lists = queries.filter(isFlat).map(async ({ id: query, pick: picker = '' }) => {
    const picking = connector.pick?.(user, { picker, parent: '', q: '' }).catch((error) => {
      // An app without a sign-in could not read anything else either.
      if (!connector.isConnected(user)) throw error;
      return [];
    });
    const items = (await picking) ?? [];
    return items.map(({ id, name }) => ({ query, value: { id, name } }));
  });
  // "#general" is a channel, and "in general" is none.
  const wordsOf = (text: string) => ` ${text.replace(/[^\p{L}\d#]+/gu, ' ').trim()} `;
  const said = wordsOf(words);
  const isNamed = ({ value: { name } }: { value: { name: string } }) => name.length > 2 && said.includes(wordsOf(name));
  return (await Promise.all(lists))
    .flat()
    .filter(isNamed)
    .sort((one, other) => other.value.name.length - one.value.name.length)[0];
}

async function chosenFor(caller: Caller, app: App, words: string): Promise<Listing | undefined> {
  const { service, user } = caller;
  try {
    service.use(Credits).check(user.username);
    return await service.use(Requests).inTurn(user.username, () => searchFor(caller, app, words));
  } catch (error) {
    if (error instanceof Refusal) return undefined;
    throw error;
  }
}

const saying = ({ queries }: App, { query, text = '', value }: Listing): string =>
  filledWording(queries.find(({ id }) => id === query)?.say ?? '', { text, ...value });
