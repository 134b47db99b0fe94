import { expect, test } from 'vitest';
import { injectOptions, inspectionArguments } from './scriptArguments';

test.each<[Parameters<typeof inspectionArguments>, object]>([
  [[], { target_profile: undefined, skip_docs: false }],
  [[{ abi: 'musl', abi_override: null }], { abi: 'musl' }],
  [
    ['board', { abi_override: 'gnu.2.30' }, 'service'],
    { target_profile: 'board', abi: 'gnu.2.30', exec_mode: 'service' },
  ],
  [
    ['board', { target_profile: 'other', exec_mode: 'oneshot' }, 'service'],
    { target_profile: 'other', exec_mode: 'oneshot' },
  ],
  [
    ['board', 'musl', 'service', 'backend-service', true, false, ['gpio'], 'go', 'react'],
    {
      target_profile: 'board',
      abi: 'musl',
      exec_mode: 'service',
      project_type: 'backend-service',
      skip_docs: true,
      skip_skill: false,
      modules: ['gpio'],
    },
  ],
])('an inspection can be asked for with %j', (values, options) => {
  expect(inspectionArguments(...values)).toMatchObject(options);
});

test('an injection knows the older names of its options, and passes over values of the wrong kind', () => {
  const old = { existing_only: true, build_cmd: 'make', host_artifact: 'a', target_bin_path: '/a' };
  expect(
    injectOptions({ ...old, custom_host_artifact: 'b', targets: ['x', { id: 'y' }], stack_config: [] }),
  ).toMatchObject({
    is_existing: true,
    custom_build_cmd: 'make',
    custom_host_artifact: 'b',
    custom_target_bin_path: '/a',
    targets: [{ id: 'y' }],
    stack_config: {},
  });
  expect(injectOptions({ ...old, is_existing: false }).is_existing).toBe(false);
});
