import './packs.css';
import { withOperations } from '#common/with-operations.ts';
import { componentOperations } from './components.ts';
import { PackListState } from './PackListState.ts';
import { packOperations } from './packs.ts';
import { sharingOperations } from './sharing.ts';
import { packSymbolOperations } from './symbols.ts';

/** Makes and changes packs, their components, and the symbols of the project. The palette shows them. */
export class PackController extends withOperations(
  PackListState,
  packOperations,
  componentOperations,
  packSymbolOperations,
  sharingOperations,
) {}

declare global {
  interface QZ_Main {
    packController?: PackController;
  }
}
