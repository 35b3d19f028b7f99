/*
 * Applies the theme, then gives way to the start page that the shell finds.
 */
import { shell } from '#common/shell.ts';
import { startTheme } from '#common/theme.ts';

startTheme(new AbortController().signal);
if (QZ_ISMAS && QZ_MODE === 'mindcove') document.title = 'Quazel Mindcove';
location.replace(await shell.findStartPage());
