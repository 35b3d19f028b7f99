import type { AppAdapter } from './AppAdapter.ts';
import { googleCalendar } from './calendar.ts';
import { github } from './github.ts';
import { mail } from './mail/mail.ts';
import { notion } from './notion.ts';
import { slack } from './slack.ts';

/** The apps that can be connected, in the order in which people see them. */
export const adapters: readonly AppAdapter[] = [mail, slack, notion, googleCalendar, github];

export const categories = [
  { id: 'talk', label: 'Mail and messages' },
  { id: 'knowledge', label: 'Notes and documents' },
  { id: 'time', label: 'Calendars' },
] as const;
