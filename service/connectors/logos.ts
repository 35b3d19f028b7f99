import { iconSet } from '../stock/artwork/sources.ts';

/** Their names in the set of logos, by the ids of the apps. */
const names: Readonly<Record<string, string>> = {
  calendar: 'google-calendar',
  github: 'github-icon',
  notion: 'notion-icon',
  slack: 'slack-icon',
};

export async function readAppLogo(id: string): Promise<string | undefined> {
  const name = Object.hasOwn(names, id) ? names[id] : undefined;
  return (await iconSet('logos')).find((picture) => name !== undefined && picture.name === name)?.draw();
}
