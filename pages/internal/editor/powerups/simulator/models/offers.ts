/*
 * Lists the models to begin with, each with the words and the icon that present it. The models are
 * not imported along with the list: load fetches a model's module when it is called.
 */
import type { IconName } from '#common/icons.ts';

interface Offer {
  readonly title: string;
  readonly says: string;
  readonly icon: IconName;
  /** What one would ask the AI for. */
  readonly prompt: string;
  readonly load: () => Promise<Record<string, unknown>>;
}

/** The models that one can begin with. */
export const offers: readonly Offer[] = [
  {
    title: 'SaaS growth with churn',
    says: 'Sign-ups, customers who leave, and revenue',
    icon: 'trending-up',
    prompt: 'SaaS growth with churn: sign-ups from visitors, customers who leave each month, and the revenue over two years',
    // The spread gives the caller a new outer object, so setting a field on it leaves the module's
    // model as it is. Nested lists such as parameters are still shared and must not be changed in
    // place.
    load: async () => ({ ...(await import('./saas.ts')).saasModel }),
  },
  {
    title: 'Waiting times at a help desk',
    says: 'Calls by chance, and how many people answer them',
    icon: 'headset',
    prompt: 'Waiting times at a help desk: calls that come by chance, how long each takes, and how many people answer',
    load: async () => ({ ...(await import('./help-desk.ts')).helpDeskModel }),
  },
  {
    title: 'Opening in five countries',
    says: 'Markets that grow at their own pace, on maps',
    icon: 'world',
    prompt: 'Opening in five countries: how fast each market grows, shown on a map, and when it earns its costs',
    load: async () => ({ ...(await import('./countries.ts')).countriesModel }),
  },
];
