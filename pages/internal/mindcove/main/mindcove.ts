import { boot } from '../../editor/main/boot.ts';
import { BoardMain } from './BoardMain.ts';

await boot(new BoardMain());
