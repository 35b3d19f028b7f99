import { type App, appOf, type Catalogue } from './catalogue.ts';
import type { Automation } from './record.ts';

export type AutomationSource = { readonly kind: 'none' } | { readonly kind: 'quazel' } | { readonly kind: 'app'; readonly app: string };

/** What an automation starts from and reads; nothing while that is open. */
export function fromOf({ when, sourceApp, fromNone, fromQuazel }: Automation): AutomationSource | undefined {
  if (when?.kind === 'quazel' || fromQuazel) return { kind: 'quazel' };
  const app = when?.kind === 'app' ? when.app : sourceApp;
  if (app) return { kind: 'app', app };
  return when || fromNone ? { kind: 'none' } : undefined;
}

export function readApp(automation: Automation, catalogue: Catalogue): App | undefined {
  const from = fromOf(automation);
  return from?.kind === 'app' ? appOf(catalogue, from.app) : undefined;
}

/** The name of the source within a sentence. */
export function fromName(automation: Automation, catalogue: Catalogue): string {
  const from = fromOf(automation);
  if (from?.kind === 'quazel') return 'Quazel';
  return from?.kind === 'app' ? (appOf(catalogue, from.app)?.name ?? from.app) : '';
}

/** Whether an automation has a source to read. Without one, the result is made from the instructions alone. */
export function readsSomething(automation: Automation): boolean {
  const from = fromOf(automation);
  return from !== undefined && from.kind !== 'none';
}
