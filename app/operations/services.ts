/*
 * Lets a page change the service, through a `ServiceChoice` that `offerServices` has to hand over
 * first. A login still kept is forgotten before the choice is made.
 */
import type { ServiceOperations } from '#contract/main/services.ts';
import { forgetLogin, signedInUser } from '../login/login.ts';
import type { ServiceChoice } from '../ServiceChoice.ts';
import type { Implementation } from './asker.ts';

let choice: ServiceChoice | undefined;

export function offerServices(services: ServiceChoice): void {
  choice = services;
}

export const serviceOperations: Implementation<ServiceOperations> = {
  async useService({ shell }, address) {
    // What proves the user to one service is not for another.
    if (signedInUser) await forgetLogin(shell.bridge.values.service.url);
    // Until a choice is offered, the answer is the empty string.
    return choice?.use(address) ?? '';
  },
};
