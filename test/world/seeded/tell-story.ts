import { startService } from '#daemon/service.ts';
import { dayIn } from '#shared/calendar-day.ts';
import { DAY_MS } from '#shared/durations.ts';
import { freePort } from '../../support/free-port.ts';
import { memorySecrets } from '../../support/memory-secrets.ts';
import { StandInGoogle } from '../google/google.ts';
import { Internet } from '../internet/internet.ts';
import { StandInNotifier } from '../notifier.ts';
import { SetClock } from '../set-clock.ts';
import { TIME_ZONE } from './businesses.ts';
import { putDirectoriesOnline } from './directories.ts';
import { Sites } from './sites-online.ts';
import { Story } from './story.ts';
import { tellAgents } from './tell-agents.ts';
import { tellAnswers } from './tell-answers.ts';
import { tellChecks } from './tell-checks.ts';
import { tellDesk } from './tell-desk.ts';
import { tellDoubts } from './tell-doubts.ts';
import { tellFindings } from './tell-findings.ts';
import { tellProspects } from './tell-prospects.ts';
import { tellRanks } from './tell-ranks.ts';
import { tellRecords } from './tell-records.ts';
import { tellReleases } from './tell-releases.ts';
import { tellSetup } from './tell-setup.ts';
import { tellSites } from './tell-sites.ts';
import { tellWorkOrders } from './tell-work-orders.ts';

/** For so long the owner has had the application, and Google Analytics has counted visits. */
const DAYS_TOLD = 485;

/** Makes the workspace by living through it. Answers the secrets that belong to it. */
export async function tellStory(dataDir: string, end: Date): Promise<Map<string, string>> {
  const clock = new SetClock(new Date(end.getTime() - DAYS_TOLD * DAY_MS));
  const secrets = new Map<string, string>();
  const internet = new Internet();
  const google = new StandInGoogle(internet);
  const online = new Sites(internet, google, dayIn(TIME_ZONE, end), DAYS_TOLD);
  putDirectoriesOnline(internet);
  const service = await startService({
    dataDir,
    clock,
    secrets: memorySecrets(secrets),
    notifier: new StandInNotifier(),
    http: { findRoute: internet.findRoute, firstPauseMs: 1 },
    dueTasks: [],
    mcpPort: await freePort(),
    log: { info() {}, warn: console.error, error: console.error },
  });
  const { control, dfs, gsc, workspace } = service.context.stores;
  // A workspace that is lost half-made is made again, so nobody has to wait for the disk.
  for (const { db } of [control, dfs, gsc, workspace]) db.exec('PRAGMA synchronous = OFF');
  const story = new Story({ service, google, online, end }, clock);
  tellSetup(story);
  tellSites(story);
  tellChecks(story);
  tellFindings(story);
  tellRecords(story);
  tellRanks(story);
  tellAnswers(story);
  tellProspects(story, internet);
  tellDoubts(story);
  tellDesk(story);
  tellWorkOrders(story, tellReleases(story), tellAgents(story));
  await story.play();
  await service.stop();
  await internet.stop();
  return secrets;
}
