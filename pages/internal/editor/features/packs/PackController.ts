import './packs.css';
import { withOperations } from '#common/with-operations.ts';
import { componentOperations } from './components.ts';
import { PackState } from './PackState.ts';
import { packOperations } from './packs.ts';
import { sharingOperations } from './sharing.ts';
import { symbolOperations } from './symbols.ts';

/** Makes and changes packs, their components, and the symbols of the project. The palette shows them. */
export class PackController extends withOperations(PackState, packOperations, componentOperations, symbolOperations, sharingOperations) {}

declare global {
  interface QZ_Main {
    packController?: PackController;
  }
}
