import { launch } from './launch.mjs';

await launch('boot.js', 'main.js');
const { addToDesktop } = await import('./desktop-entry.mjs');
await addToDesktop().catch((error) => console.error(`Quazel could not be added to the desktop's menu: ${error.message}`));
