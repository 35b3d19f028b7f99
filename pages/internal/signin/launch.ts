import { shell } from '../common/shell.ts';
import { startTheme } from '../common/theme.ts';

startTheme(new AbortController().signal);
location.replace(await shell.findStartPage());
