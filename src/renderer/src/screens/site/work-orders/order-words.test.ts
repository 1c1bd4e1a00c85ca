/*
 * Pins the derived words and states of Work Orders: the six pipeline stages with their caption,
 * the short label for claims that did not pass, and the lanes with their counts. The stage tables
 * join the states into one string, so a row reads from left to right like the pipeline on screen.
 */
import { expect, test } from 'vitest';
import type { WorkOrderItem } from '#bridge/records/work-order-item.ts';
import { buildLifecyclePipeline, claimFlagLabel, coreLanes } from './order-words.ts';

type Status = WorkOrderItem['status'];
type Audit = NonNullable<WorkOrderItem['claim_audit']>;

/**
 * Builds an audit from statuses parted by spaces. It has never passed, so a needs_input order that
 * carries it is blocked by its claims. filter(Boolean) matters for '', which splits into one empty
 * string and must give no findings.
 */
function audit(statuses: string, unverifiedCount = 0): Audit {
  const findings = statuses
    .split(' ')
    .filter(Boolean)
    .map((status) => ({ category: 'price', extracted: '$180', status, matchedFactKey: null, detail: '' }));
  // unverifiedCount is set apart from the findings, so that a test can let the two disagree.
  return { passed: false, verifiedCount: 0, unverifiedCount, findings: findings as Audit['findings'] };
}

test.each<[status: Status, audit: Audit | null, states: string, caption: string | null]>([
  ['ready', null, 'active pending pending pending pending pending', null],
  ['held_freeze', null, 'warn pending pending pending pending pending', 'Held by route freeze'],
  ['abandoned', null, 'done fail pending pending pending pending', 'Lease expired'],
  ['verifying', null, 'done done active pending pending pending', null],
  ['needs_input', audit('unverified'), 'done done done warn pending pending', 'Blocked: ungrounded claim'],
  // The agent has only asked something.
  ['needs_input', null, 'done active pending pending pending pending', null],
  ['merged', null, 'done done done done done active', null],
  ['verified_live', null, 'done done done done done done', null],
  ['newer' as Status, null, 'pending pending pending pending pending pending', null],
])('a Work Order that is %s', (status, claim_audit, states, caption) => {
  // No build is passed here, as while the submission is still unknown. That is why 'verifying'
  // stands active at Build, the third stage, and not at Claims.
  const pipeline = buildLifecyclePipeline({ status, claim_audit });
  expect(pipeline.stages.map(({ state }) => state).join(' ')).toBe(states);
  expect(pipeline.caption).toBe(caption);
});

// A failed build outranks the claims: the same needs_input order fails at the third stage instead
// of warning at the fourth. An unchecked build turns Build back to pending on an open pull
// request, although later stages are done, but leaves a merged order alone.
test.each<[status: Status, build: 'failed' | 'not_checked', states: string]>([
  ['needs_input', 'failed', 'done done fail pending pending pending'],
  ['pr_open', 'not_checked', 'done done pending done active pending'],
  ['merged', 'not_checked', 'done done done done done active'],
])('a Work Order that is %s, with a build that is %s', (status, build, states) => {
  const { stages } = buildLifecyclePipeline({ status, claim_audit: audit('unverified') }, build);
  expect(stages.map(({ state }) => state).join(' ')).toBe(states);
});

// One mismatch is enough to hide the unverified ones. In the third row the audit counts 1 but
// lists 3, and the larger number wins.
test.each([
  [audit('mismatch unverified mismatch unverified'), '2 mismatches'],
  [audit('mismatch'), '1 mismatch'],
  [audit('unverified unverified unverified', 1), '3 unverified'],
  [audit(''), 'Not passed'],
])('claims that did not pass: %#', (claims, label) => {
  expect(claimFlagLabel(claims)).toBe(label);
});

test('a lane that comes and goes is there while an order is in it', () => {
  // Only the status of an order matters to the lanes, so bare objects will do.
  const lanes = (...statuses: Status[]) =>
    coreLanes(statuses.map((status) => ({ status }))).map(({ id, count }) => `${id} ${count}`);
  // These lanes are shown even at zero. A cancelled order has no lane of its own and is counted in
  // 'all' alone, hence 2 there and 1 in 'merged'.
  const always = ['submitted 0', 'needs_input 0', 'held_freeze 0', 'pr_open 0'];
  expect(lanes()).toEqual(['all 0', 'ready 0', ...always, 'verified_live 0']);
  expect(lanes('merged', 'cancelled')).toEqual([
    'all 2',
    'ready 0',
    ...always,
    'merged 1',
    'verified_live 0',
  ]);
});

test('how many finished orders there are is unknown where some are left out', () => {
  // The total of 5005 replaces the length of 2. One merged order is listed, which keeps its lane
  // visible, but its count is null because others may have been left out.
  const lanes = coreLanes([{ status: 'ready' }, { status: 'merged' }], 5005);
  expect(Object.fromEntries(lanes.map(({ id, count }) => [id, count]))).toMatchObject({
    ...{ all: 5005, ready: 1, merged: null, verified_live: null },
  });
});
