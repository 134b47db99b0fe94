import { expect, test } from 'vitest';
import { detectHumanRequiredQuestion } from './questions';

test.each([
  'Added the password field. Files: login.html',
  'The login form has a password field.\n\nWhat I changed:\n- login.html\n\nTest results: 12 passed',
  'Summary: the payment page checks the card. Done at 12:30 with a 16:9 picture.',
  'The password field is there\n\nWould you like me to go on with the\nregistration page?',
  'Passwords are hashed with OAuth in place. Should I also write the tests?',
  '已新增密碼欄位。\n檔案: login.html',
])('%j asks for nothing', (text) => expect(detectHumanRequiredQuestion(text, 3)).toBeUndefined());

test.each([
  'One thing is missing: the API key.',
  'Sign in at https://example.test/device and confirm the code: 1234',
  'Should I use your credit card to buy the domain?',
  "I don't have the API key. Should I go on without it?",
  'Files: a.ts. Test password:',
  'The login works.\nNext steps: log in at the provider and copy the token',
  'The payment page works.\nStatus: waiting for your key',
  'Please paste the access token',
])('%j is for the user', (text) => expect(detectHumanRequiredQuestion(text, 3)).toMatch(/credentials/));
