import { boot } from './boot.ts';
import { QZ_Main } from './QZ_Main.ts';
import { wireframing } from './wireframing.ts';

await boot(new QZ_Main(wireframing));
