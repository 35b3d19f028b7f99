/** The target of an automations address: one of the user's, a template, a tab of the list, or another view. */
export interface AutomationLink {
  readonly id?: string;
  readonly history?: true;
  readonly template?: string;
  readonly tab?: 'quazel' | 'team';
  readonly view?: 'new' | 'apps';
}

const root = '#/automations';

/** Reads an automations address; null for a hash that is none. */
export function parseAutomationLink(hash: string): AutomationLink | null {
  const [path = ''] = hash.split(/(?!^)[?#]/);
  if (path !== root && !path.startsWith(`${root}/`)) return null;
  try {
    const [first, second] = path.slice(root.length).split('/').filter(Boolean).map(decodeURIComponent);
    if (first === undefined) return {};
    if (first === 'template') return second === undefined ? {} : { template: second };
    if (first === 'templates') return { tab: second === 'team' ? 'team' : 'quazel' };
    if (first === 'new' || first === 'apps') return { view: first };
    return { id: first, ...(second === 'history' && { history: true }) };
  } catch {
    return null;
  }
}

export const automationHash = (path: readonly string[]): string => [root, ...path.map(encodeURIComponent)].join('/');
