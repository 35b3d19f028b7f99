import { keysWaitFor } from '#common/utils/keys.ts';
import type { Feature } from '../Feature.ts';

/** A message to support, from the menu of the project. */
export const support: Feature = {
  menus: { project: () => ['line', Boolean(qz_main.rtc) && !qz_main.PUBLIC && { label: 'Contact support', icon: 'mail', run }] },
};

const run = async () => (await keysWaitFor(import('#subjects/account/contact-support.ts'))).openContactForm('Message sent');
