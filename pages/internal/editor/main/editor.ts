import { boot } from './boot.ts';
import { QZ_Main } from './QZ_Main.ts';
import { wireframing } from './wireframing.ts';

// Not awaited: what loads later may share a file of the build with this module, and would wait for its end.
boot(new QZ_Main(wireframing)).catch(reportError);
