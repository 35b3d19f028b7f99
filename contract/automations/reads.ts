import { appEventOf, type Catalogue, type Idea, queryOf } from './catalogue.ts';
import type { Automation } from './record.ts';
import { fromOf, readApp } from './source.ts';

/** Whether the read is one that finds exact items, without AI. */
export function listedRead(automation: Automation, catalogue: Catalogue): boolean {
  const { read } = automation.make;
  return Boolean(read && 'query' in read && queryOf(readApp(automation, catalogue), read.query)?.isListed);
}

/** Whether the automation's source is complete: nothing is left to pick or to type. */
export function readDone(automation: Automation, catalogue: Catalogue): boolean {
  const { read, source } = automation.make;
  if (fromOf(automation)?.kind !== 'app') return true;
  if (!read) return source.trim() !== '';
  if ('fromEvent' in read) return appEventOf(catalogue, automation.when)?.reads !== undefined;
  const query = queryOf(readApp(automation, catalogue), read.query);
  if (!query) return false;
  return (!query.ask || Boolean(read.text?.trim())) && (!query.pick || read.value !== undefined);
}

/** What can be made of the read. A component gets only what it can hold. */
export function readIdeas(automation: Automation, catalogue: Catalogue): readonly Idea[] {
  const { read, type } = automation.make;
  if (!read) return [];
  const ofQuery = (id: string | undefined) => queryOf(readApp(automation, catalogue), id)?.ideas ?? [];
  const passedOn = 'fromEvent' in read ? appEventOf(catalogue, automation.when)?.reads : undefined;
  const ideas = passedOn?.ideas?.length ? passedOn.ideas : ofQuery('query' in read ? read.query : passedOn?.query);
  return automation.in?.mode === 'item' ? ideas.filter((idea) => idea.type === type) : ideas;
}

/** The types that suit what is read; where that has no ideas, those that templates make from the source. */
export function fittingTypes(automation: Automation, catalogue: Catalogue): string[] {
  const ofIdeas = readIdeas(automation, catalogue).flatMap(({ type }) => type ?? []);
  if (ofIdeas.length > 0) return [...new Set(ofIdeas)];
  const from = fromOf(automation);
  const source = from?.kind === 'app' ? from.app : from?.kind === 'quazel' ? 'quazel' : '';
  return [...new Set(catalogue.templateIndex.fits.filter((fit) => fit.from === source).map(({ type }) => type))];
}
