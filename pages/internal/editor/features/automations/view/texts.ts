import { icon } from '#common/icons.ts';
import { logo } from '#common/logo.ts';
import { counted, formatMediaTime } from '#common/utils/amounts.ts';
import type { KeptAutomation } from '#contract/automations/calls.ts';
import { appOf, type Catalogue } from '#contract/automations/catalogue.ts';
import { isUnderWay } from '#contract/automations/run.ts';
import { pillOf, type Tone } from '#contract/automations/runs.ts';
import type { Template } from '#contract/automations/templates.ts';
import { userLocale } from '#contract/locale.ts';
import { appPicture } from '#subjects/connected-apps/app-picture.ts';

export const moment = (text: string): string => new Date(text).toLocaleString(userLocale(), { dateStyle: 'medium', timeStyle: 'short' });

/** "0:12". */
export const duration = (milliseconds: number): string => formatMediaTime(Math.max(0, milliseconds) / 1000);

/** The AI credits that a run has used, in words; empty for none. */
export const creditsText = (credits: number): string => (credits > 0 ? counted(credits, 'AI credit') : '');

export const joined = (...texts: readonly (string | undefined)[]): string => texts.filter(Boolean).join(' · ');

/** The picture of an automation's source: an app, Quazel itself, or the clock. */
export function sourcePicture({ when, sourceApp }: Pick<Template, 'when' | 'sourceApp'> | KeptAutomation, catalogue: Catalogue): unknown {
  if (when?.kind === 'quazel') return logo;
  const app = appOf(catalogue, when?.kind === 'app' ? when.app : sourceApp);
  return app ? appPicture(app.id) : icon(when?.kind === 'manual' ? 'player-play' : 'clock');
}

/** The page on which automations of other apps are made. */
export const zapier = 'https://zapier.com/apps/quazel/integrations';

export interface State {
  readonly text: string;
  readonly tone: Tone;
  readonly fact: string;
}

export function stateOf(automation: KeptAutomation, running: boolean): State {
  const { runs, nextRun } = automation;
  const last = runs[0];
  // Another window may have started it.
  const pill = pillOf(automation, runs, running || (last !== undefined && isUnderWay(last)));
  return { ...pill, fact: nextRun ? `Next: ${moment(nextRun)}` : last ? `Last run: ${moment(last.createdAt)}` : '' };
}
