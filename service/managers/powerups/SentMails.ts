import { Allowance } from '../../store/Allowance.ts';

/** How many mails each user has sent by way of power-ups: a page could go on unseen. */
export class SentMails extends Allowance {
  constructor() {
    super(20, 60);
  }
}
