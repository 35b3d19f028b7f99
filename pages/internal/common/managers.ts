import { remote } from './remote.ts';

/** Every manager of the service, typed by its interface in `contract/managers/`. */
export const QZ_Authentication = remote<import('../../../contract/managers/QZ_Authentication.ts').QZ_Authentication>('QZ_Authentication');
