/*
 * Pins down when an agent's reply counts as asking the user for a secret, a login or a payment.
 * Each row is a whole reply given to `detectHumanRequiredQuestion`: the first table must yield
 * undefined, the second a text with "credentials". A pattern widened for one table can break the
 * other, so run both.
 */
import { expect, test } from 'vitest';
import { detectHumanRequiredQuestion } from './questions';

test.each([
  'Added the password field. Files: login.html',
  'The login form has a password field.\n\nWhat I changed:\n- login.html\n\nTest results: 12 passed',
  'Summary: the payment page checks the card. Done at 12:30 with a 16:9 picture.',
  'The password field is there\n\nWould you like me to go on with the\nregistration page?',
  'Passwords are hashed with OAuth in place. Should I also write the tests?',
  'The password form is done.\n\n**Want me to add tests too?**',
  '已新增密碼欄位。\n檔案: login.html',
  'The payment form is there. See it at http://localhost:5173/pay?step=2.',
  'The password check stands in login.ts:42 and login.ts:57:3, and localhost:3000 shows it.',
  'The form asks for a password',
  'Done:\n- Sign in with Google\n- Add password reset\n- Log in and out\n- Log in to the shop works\nRun the login tests with npm test.',
  'You no longer need to log in to see the cart, and you should now see the log in page.',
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
  'You need to log in to npm first.\n\nChanges: package.json',
  'The build is ready. Log in to Vercel, then I can deploy it. Files: a.ts, b.ts',
  "I can't publish it until you sign in.\n\nWant me to write the tests meanwhile?",
  'All tests pass.\n\n- Set your API key\n- Start the shop',
  "To deploy, please sign in first. You'll find it at http://localhost:5173.",
  'You have to run `gh auth login` again.',
  'Before you start it, add your OPENAI_API_KEY to .env.',
  'You must first log\ninto the registry.',
  'The payment page works. **Password:**',
  'Sign in at https://example.test/device',
  '請先登入 npm。\n檔案: package.json',
])('%j is for the user', (text) => expect(detectHumanRequiredQuestion(text, 3)).toMatch(/credentials/));
