import { iconSet } from '../stock/artwork/sources.ts';

/** The names of the apps in the set of logos, by their ids. */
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
