import { boot } from '#editor/main/boot.ts';
import { BoardMain } from './BoardMain.ts';

// Not awaited: what loads later may share a file of the build with this module, and would wait for its end.
boot(new BoardMain()).catch(reportError);
