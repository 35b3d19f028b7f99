import { startWindow } from '#common/start-window.ts';

// A page without a script would make the build put the common styles after those of every other page.
startWindow();
