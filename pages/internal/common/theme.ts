import { getCookie, setCookie } from './utils/cookies.ts';

export type Theme = 'light' | 'dark';

const cookie = 'thememode';
const systemIsDark = matchMedia('(prefers-color-scheme: dark)');

/** Shows the page in the theme that the user chose, in this window or another. Without a choice it follows the system. */
export function startTheme(lifetime: AbortSignal): void {
  const show = () => {
    const chosen = getCookie(cookie);
    if (chosen) document.documentElement.dataset.theme = chosen;
  };
  show();
  // Visitors may have another browser, or see the page in a frame of a site without TLS: there is none then.
  globalThis.cookieStore?.addEventListener('change', show, { signal: lifetime });
}

export const currentTheme = (): Theme => {
  const { theme } = document.documentElement.dataset;
  return (theme ?? (systemIsDark.matches ? 'dark' : 'light')) === 'dark' ? 'dark' : 'light';
};

export function chooseTheme(theme: Theme): void {
  setCookie(cookie, theme, { days: 365 });
  document.documentElement.dataset.theme = theme;
}
