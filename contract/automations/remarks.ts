/*
 * Turns the choices in an automation into short texts for the user: what AI does in it, what a run
 * by hand uses, the facts below it, and the button that answers a failure. The texts are derived
 * anew from the automation and the catalogue on each call, and nothing is stored or changed.
 * Whether a run costs credits is decided in one place, which both the tip and the cost fact use,
 * so the two agree.
 */
import { type App, actionOf, type Catalogue } from './catalogue.ts';
import { modeOf } from './modes.ts';
import type { TargetSpace } from './places.ts';
import type { Automation } from './record.ts';
import { fromName, readApp } from './source.ts';
import { makeNoun, readSaidToUser, watchSay } from './wordings.ts';
import { withCapitalFirst } from './words.ts';

// What stands around the sentence: what the choices imply, and what helps.

/** The AI that makes the result, and the rest of the sentence about it. Nothing where no AI takes part. */
export function aiSay(automation: Automation, catalogue: Catalogue): { readonly who: string; readonly rest: string } | undefined {
  const { make, in: place } = automation;
  if (!make.type || modeOf(automation) === 'copy') return undefined;
  const what = `the ${makeNoun(automation, catalogue)}`;
  // `how` matters only for a component that exists already; any other place gets "makes".
  const updates = place?.how === 'add' ? `adds what is new to ${what}` : `rewrites ${what}`;
  const does = place?.mode === 'item' ? updates : `makes ${what}`;
  const app = readApp(automation, catalogue);
  const source = fromName(automation, catalogue);
  // The app comes first and the named source is only the fallback. With neither, the text below
  // says that the result is made from the user's instructions.
  const reads = app
    ? `reads ${readSaidToUser(automation, catalogue) || 'what it needs'} from ${app.name}`
    : source && `reads what happened in ${source}`;
  return {
    who: make.agent === 'local' ? 'Your local agent' : 'Quazel AI',
    rest: `${reads ? `${reads} each run and ${does}` : `${does} from your instructions each run`}. AI can miss things or get them wrong, so look over what it makes.`,
  };
}

/** What a run by hand uses of an automation that waits for an event. */
export function byHandTip(automation: Automation, catalogue: Catalogue): string {
  const { when, make } = automation;
  const app = readApp(automation, catalogue);
  // Only an app's event that is itself what is read has a latest item to stand in for it.
  // Everything else gets an empty text.
  if (when?.kind !== 'app' || !app || !make.read || !('fromEvent' in make.read)) return '';
  const watched = watchSay(when, catalogue);
  const credits = usesCredits(automation) ? ' and uses AI credits' : '';
  return `Uses the latest ${app.items}${watched && ` already ${watched}`} instead of waiting for a new one. Counts as a run${credits}.`;
}

/**
 * Copying takes no AI, and a local agent uses no credits. The modes `ai`, `pick` and `listed` do
 * use them otherwise.
 */
const usesCredits = (automation: Automation): boolean => modeOf(automation) !== 'copy' && automation.make.agent !== 'local';

/** The facts below an automation: where the result goes, who sees it, what it costs, and what is sent. */
export function footFacts(
  automation: Automation,
  catalogue: Catalogue,
  {
    targets,
    models,
  }: { readonly targets: readonly TargetSpace[]; readonly models: readonly { readonly id: string; readonly label: string }[] },
): string[] {
  const { then, make } = automation;
  const posts = actionOf(catalogue, automation)?.public;
  // The order here is the order shown. A fact that does not apply is left as something other than
  // a string, which the filter below drops. `notify` has to be exactly false, so leaving it unset
  // says nothing.
  const facts = [
    placeFact(automation),
    audience(automation, targets),
    cost(automation, catalogue, models),
    posts && (then?.auto ? 'sends on its own' : 'waits for your tap before it sends'),
    make.notify === false && 'no notifications',
  ];
  return facts.filter((fact) => typeof fact === 'string').map(withCapitalFirst);
}

function placeFact({ in: place }: Automation): string {
  if (place?.mode === 'item') return place.how === 'add' ? 'adds to one component' : 'rewrites one component';
  // A place not picked yet counts as a new board, as does `eventspace`.
  return place?.mode === 'board' || place?.mode === 'eventboard' ? 'adds to one board' : 'new Quazel board each time';
}

function audience({ in: place }: Automation, targets: readonly TargetSpace[]): string {
  // This has to come before the next check, which would take `eventspace` for a board.
  if (place?.mode === 'eventspace') return 'everyone in that space sees it';
  if (place && place.mode !== 'new') return 'everyone in that board sees it';
  const space = targets.find(({ spaceid }) => spaceid === place?.spaceid);
  // Without a space id the result counts as private. An id that is not among the targets counts as
  // shared, named by the title kept in the place or else "that space".
  return place?.spaceid && space?.gid !== 'private'
    ? `everyone in ${space?.title ?? place.title ?? 'that space'} sees it`
    : 'only you see it';
}

function cost(automation: Automation, catalogue: Catalogue, models: readonly { readonly id: string; readonly label: string }[]): string {
  const { agent, modeltype } = automation.make;
  if (!usesCredits(automation)) {
    const item = readApp(automation, catalogue)?.item ?? 'item';
    return `${agent === 'local' ? 'made by your local agent' : `each ${item} added as it is`}, no AI credits`;
  }
  const model = modeltype && models.find(({ id }) => id === modeltype);
  // Cuts a price mark off the end of the label: "Large - $$" becomes "Large". A model that is not
  // in the list is left out, brackets included.
  return `each run uses your AI credits${model ? ` (${model.label.replace(/ *- *\$+$/, '')})` : ''}`;
}

/** The app that a failure asks to connect, and what the button for it says. */
export function fixOf(reason: string, { apps }: Pick<Catalogue, 'apps'>): { readonly app: App; readonly label: string } | undefined {
  // Reads requests such as "Reconnect Mail. Then try again.": `again` is "Re" and `asked` is
  // "Mail". The name ends at the first full stop followed by a space, so a text that ends right
  // after the name does not match.
  const [, again, asked] = /^(re)?connect (.+?)\. /i.exec(reason) ?? [];
  // Reads statements such as "Mail refused access", where the name comes first.
  const [, refusing, how] = /^(.+?) (refused access|refused|gave no access|is not connected)\b/.exec(reason) ?? [];
  // The name has to equal an app's name exactly, including case; otherwise there is no button.
  const app = apps.find(({ name }) => name === (asked ?? refusing));
  // A request says itself whether it is a repeat. For a statement, only "is not connected" means a
  // first connection; a refusal asks to reconnect.
  const isAgain = asked === undefined ? how !== 'is not connected' : again !== undefined;
  return app && { app, label: `${isAgain ? 'Reconnect' : 'Connect'} ${app.name}` };
}
