import { startTheme } from '#common/theme.ts';
import { getParameterByName, webAddress } from '#common/utils/addresses.ts';

/** The page that the user's browser shows before a link of a project is followed. It never goes on by itself. */
const given = getParameterByName('url') ?? '';
const address = webAddress(given);
const link = document.querySelector('a') as HTMLAnchorElement;

startTheme(new AbortController().signal);
(document.querySelector('code') as HTMLElement).textContent = address ?? given;
(document.getElementById(address ? 'unchecked' : 'refused') as HTMLElement).hidden = false;
if (address) Object.assign(link, { href: address, textContent: `Continue to ${new URL(address).hostname}`, hidden: false });
