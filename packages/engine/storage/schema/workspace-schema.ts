import type { SchemaDefinition } from '../schema-definition.ts';
import { STEP_3 } from './workspace/step-03-ga4-daily.ts';
import { STEP_4 } from './workspace/step-04-inbox-decisions.ts';
import { STEP_5 } from './workspace/step-05-alerts.ts';
import { STEP_6 } from './workspace/step-06-release-proposals.ts';
import { STEP_7 } from './workspace/step-07-verdict-readiness.ts';
import { STEP_8 } from './workspace/step-08-owner-holidays.ts';
import { STEP_9 } from './workspace/step-09-site-crawl-entries.ts';
import { STEP_10 } from './workspace/step-10-uncapped-sites.ts';
import { STEP_11 } from './workspace/step-11-ga4-organic.ts';
import { STEP_12 } from './workspace/step-12-page-fingerprints.ts';
import { STEP_13 } from './workspace/step-13-work-order-verification.ts';
import { applyWorkspaceBaseline } from './workspace/workspace-baseline.ts';
import { WORKSPACE_VIEWS } from './workspace-views.ts';

export const WORKSPACE_SCHEMA_DEFINITION: SchemaDefinition = {
  store: 'workspace',
  baselineVersion: 2,
  oldestAdoptableVersion: 1,
  baseline: applyWorkspaceBaseline,
  steps: [STEP_3, STEP_4, STEP_5, STEP_6, STEP_7, STEP_8, STEP_9, STEP_10, STEP_11, STEP_12, STEP_13],
  derived: WORKSPACE_VIEWS,
};
