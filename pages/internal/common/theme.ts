import { getCookie, setCookie } from './utils/cookies.ts';

export type Theme = 'light' | 'dark';

const cookie = 'thememode';
const systemIsDark = matchMedia('(prefers-color-scheme: dark)');

/**
 * Shows the page in the theme that the user chose, in this window or another. Without a choice it follows the system. The body has it: when the
 * root element changes, the browser works out the style of each thing on a board anew.
 */
export function startTheme(lifetime: AbortSignal): void {
  const show = () => {
    const chosen = getCookie(cookie);
    if (chosen) document.body.dataset.theme = chosen;
  };
  show();
  // Visitors may have another browser, or see the page in a frame of a site without TLS: there is none then.
  globalThis.cookieStore?.addEventListener('change', show, { signal: lifetime });
}

export const currentTheme = (): Theme => {
  const { theme } = document.body.dataset;
  return (theme ?? (systemIsDark.matches ? 'dark' : 'light')) === 'dark' ? 'dark' : 'light';
};

export function chooseTheme(theme: Theme): void {
  setCookie(cookie, theme, { days: 365 });
  document.body.dataset.theme = theme;
}
