import { beforeEach } from 'vitest';

// The tests of a file share a window or a board. What a failed one leaves behind is no ground for the next, which would
// wait there for minutes.
let hasFailed = false;

beforeEach(({ skip, onTestFailed }) => {
  skip(hasFailed, 'An earlier test of this file has failed.');
  onTestFailed(() => {
    hasFailed = true;
  });
});
