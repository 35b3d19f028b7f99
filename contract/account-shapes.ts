import { z } from 'zod';
import { inOneLine } from './one-line.ts';

const invalidAddress = 'Invalid E-mail address';

/**
 * The address of an account that is to be. Mail servers send "evil.test!eve@company.test" and "eve%evil.test@company.test" on to elsewhere, and
 * read other signs as commands or as a second address, so it has none but these.
 */
export const newUsername = z
  .string()
  .trim()
  .max(254, { error: invalidAddress, abort: true })
  .regex(/^[\p{L}\p{M}\p{N}_+'=~][\p{L}\p{M}\p{N}_+'=~.-]*@[\p{L}\p{M}\p{N}-]+(\.[\p{L}\p{M}\p{N}-]+)+$/u, invalidAddress);
export const lastName = z.string().overwrite(inOneLine).max(100, 'This name is too long');
export const firstName = lastName.min(1, 'First name is required');
export const newPassword = z.string().min(8, 'A password needs at least 8 characters').max(1000, 'This password is too long');
