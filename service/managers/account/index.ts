/*
 * Gathers the managers of this folder into one array, the default export that hands them on
 * together.
 */
import forms from './account-forms.ts';
import settings from './account-settings.ts';
import addressChange from './address-change.ts';
import keys from './keys.ts';
import accounts from './QZ_AccountManager.ts';
import signingIn from './QZ_Authentication.ts';
import userLog from './user-log.ts';

export default [accounts, signingIn, forms, settings, addressChange, keys, userLog];
