/*
 * Rebuilds what a killed process can leave between two generations by upgrading a real workspace,
 * rewriting its control database and then opening it again. Each case checks which generation the
 * new authority names, and that the one transition on record has ended with the expected phase and
 * error class.
 */
import { rmSync } from 'node:fs';
import { expect, test } from 'vitest';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { listTransitions } from '../control/generation-transitions.ts';
import { generationDbPath } from '../data-dir.ts';
import { run } from '../query.ts';
import { WorkspaceStore } from '../workspace/workspace-store.ts';

test.each([
  // phase, active when killed, what happened to the copy, active afterwards, phase and why it failed
  ['staged', 'g0001', 'sound', 'g0001', 'failed', 'interrupted_preparation'],
  ['confirmed', 'g0001', 'sound', 'g0002', 'complete', null],
  ['confirmed', 'g0001', 'changed', 'g0001', 'failed', 'target_invalid'],
  ['confirmed', 'g0001', 'missing', 'g0001', 'failed', 'superseded'],
  ['switched', 'g0002', 'sound', 'g0002', 'complete', null],
  ['switched', 'g0002', 'missing', 'g0001', 'failed', 'target_invalid'],
] as const)(
  '%s with %s active and the copy %s: %s is opened',
  async (phase, active, copy, opened, end, why) => {
    const manager = await openWorkspace();
    await manager.upgradeGeneration();
    const { control, layout } = manager;
    // Neither update has a WHERE clause. That is enough here, because a fresh workspace upgraded
    // once holds a single transition, from g0001 to g0002.
    run(control.db, 'UPDATE generation_transition SET phase = :phase', { phase });
    run(control.db, 'UPDATE workspace_authority SET active_generation_id = :active', { active });
    manager.close();
    const file = generationDbPath(layout, 'g0002');
    if (copy === 'missing') rmSync(file);
    if (copy === 'changed') {
      // Storing a setting leaves a valid database with different contents, so the hash recorded
      // for the copy no longer matches.
      const store = new WorkspaceStore(file);
      store.setMeta('note', 'written since');
      store.close();
    }

    const next = await openWorkspace({ dataDir: layout.root });
    expect(next.authority.active_generation_id).toBe(opened);
    expect(listTransitions(next.control)).toEqual([
      expect.objectContaining({ phase: end, error_class: why }),
    ]);
  },
);
