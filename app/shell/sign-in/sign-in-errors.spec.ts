/*
 * Checks which words a failed sign-in shows: a mapped code takes the caller's text, an unmapped
 * one the server's message, status 0 the unreachable notice, and an error with neither code nor
 * status the general text.
 */
import { expect, it } from 'vitest';
import { signInErrorText } from './sign-in-errors';

const texts = { wrong_password: 'wrong password', something: 'try again' };

it.each([
  ['a wrong password', { code: 'auth/wrong-password', message: 'refused', status: 400 }, 'wrong password'],
  ['a server without mail', { code: 'auth/operation-not-allowed', message: 'no mail', status: 501 }, 'no mail'],
  ['no answer', { status: 0 }, "The server can't be reached. Please check the internet connection and try again"],
  ['a fault of the program', new TypeError('x is undefined'), 'try again'],
])('names %s', (_, error, text) => expect(signInErrorText(error, texts, 'en-US')).toBe(text));
