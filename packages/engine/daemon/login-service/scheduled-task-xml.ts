/*
 * Renders the two Windows scheduled tasks as Task Scheduler XML: one started at sign-in that keeps
 * the service up, and one started daily. `renderScheduledTasks` picks what differs between them,
 * and `taskXml` fills the frame they share. The resulting string still has to pass through
 * `encodeTaskXml` before it is written, since its header declares UTF-16.
 */
import { PRODUCT_NAME, PUBLISHER_NAME } from '#shared/brand.ts';
import { quoteWindowsArg } from './quote-windows-arg.ts';
import { scheduledTaskNames } from './scheduled-task-names.ts';
import { GENERATED_SERVICE_MARKER } from './service-manager.ts';
import { requireProgramPaths, type ServiceProgram } from './service-program.ts';
import { xmlEscape } from './xml-escape.ts';

/** Long past and without a time zone: the daily run is at this hour, local time. */
export const RUN_DUE_START_BOUNDARY = '2025-01-01T06:15:00';

export interface RenderTasksOptions {
  program: ServiceProgram;
  /** The account the tasks run for. */
  userId: string;
  /** The console host. It runs the service, a console program, without showing a window at each sign-in. */
  conhost: string;
}

/** The definitions of both tasks. Throws when the program has no absolute paths. */
export function renderScheduledTasks({ program, userId, conhost }: RenderTasksOptions): {
  serve: string;
  runDue: string;
} {
  // Comes first, so a program without paths ends in a `ServiceChangeError` before any XML is
  // built.
  const paths = requireProgramPaths(program, 'scheduled task');
  // Takes the raw account, since the name carries a hash of it; an escaped account would give
  // another name.
  const [serveName, runDueName] = scheduledTaskNames(userId);
  // Escaped once here, because `taskXml` and the logon trigger insert both values as they are.
  // Escaping them again there would turn `&amp;` into `&amp;amp;`.
  const shared = { userId: xmlEscape(userId), conhost: xmlEscape(conhost) };
  // The service has no time limit and is restarted up to 3 times, a minute apart, after a failure.
  // The daily run is given 180 minutes as its own timeout while the task allows 195, so the
  // program has 15 minutes to finish by itself before Task Scheduler ends it.
  return {
    serve: taskXml({
      ...shared,
      name: serveName,
      description: `${PRODUCT_NAME} background service: scheduled checks and the MCP server for coding agents, started when you sign in.`,
      trigger: `    <LogonTrigger>
      <Enabled>true</Enabled>
      <UserId>${shared.userId}</UserId>
    </LogonTrigger>`,
      // No limit.
      timeLimit: 'PT0S',
      restart: `
    <RestartOnFailure>
      <Interval>PT1M</Interval>
      <Count>3</Count>
    </RestartOnFailure>`,
      args: [...paths, 'serve', '--launched-by', 'task-scheduler'],
    }),
    runDue: taskXml({
      ...shared,
      name: runDueName,
      description: `${PRODUCT_NAME}'s daily scheduled checks.`,
      trigger: `    <CalendarTrigger>
      <StartBoundary>${RUN_DUE_START_BOUNDARY}</StartBoundary>
      <Enabled>true</Enabled>
      <RandomDelay>PT15M</RandomDelay>
      <ScheduleByDay>
        <DaysInterval>1</DaysInterval>
      </ScheduleByDay>
    </CalendarTrigger>`,
      timeLimit: 'PT195M',
      restart: '',
      args: [...paths, 'run-due', '--timeout-minutes', '180'],
    }),
  };
}

/** The encoding that the definitions declare, and that schtasks reads reliably. */
export function encodeTaskXml(xml: string): Buffer {
  // The byte order mark becomes the bytes FF FE, which tell a reader that the text is
  // little-endian.
  return Buffer.from(`\uFEFF${xml}`, 'utf16le');
}

/**
 * `userId`, `conhost`, `trigger` and `restart` arrive as finished XML. `name`, `description` and
 * `args` arrive raw and are escaped in `taskXml`.
 */
interface TaskParts {
  name: string;
  description: string;
  userId: string;
  conhost: string;
  trigger: string;
  timeLimit: string;
  restart: string;
  args: string[];
}

function taskXml({
  name,
  description,
  userId,
  conhost,
  trigger,
  timeLimit,
  restart,
  args,
}: TaskParts): string {
  // Quoting for the command line comes first and XML escaping second, in the template: Task
  // Scheduler undoes the XML, and the program then splits what is left. `--headless` is for the
  // console host and has to precede the program it runs.
  const commandLine = ['--headless', ...args].map(quoteWindowsArg).join(' ');
  // The generated marker goes into the description, where it survives as part of the task.
  // `restart` brings its own leading line break, so an empty one leaves no blank line. The line
  // endings are converted at the very end, which covers the inserted fragments too.
  return `<?xml version="1.0" encoding="UTF-16"?>
<Task version="1.2" xmlns="http://schemas.microsoft.com/windows/2004/02/mit/task">
  <RegistrationInfo>
    <Author>${xmlEscape(PUBLISHER_NAME)}</Author>
    <Description>${xmlEscape(`${description} ${GENERATED_SERVICE_MARKER}.`)}</Description>
    <URI>\\${xmlEscape(name)}</URI>
  </RegistrationInfo>
  <Triggers>
${trigger}
  </Triggers>
  <Principals>
    <Principal id="Author">
      <UserId>${userId}</UserId>
      <LogonType>InteractiveToken</LogonType>
      <RunLevel>LeastPrivilege</RunLevel>
    </Principal>
  </Principals>
  <Settings>
    <MultipleInstancesPolicy>IgnoreNew</MultipleInstancesPolicy>
    <DisallowStartIfOnBatteries>false</DisallowStartIfOnBatteries>
    <StopIfGoingOnBatteries>false</StopIfGoingOnBatteries>
    <AllowHardTerminate>true</AllowHardTerminate>
    <StartWhenAvailable>true</StartWhenAvailable>
    <RunOnlyIfNetworkAvailable>false</RunOnlyIfNetworkAvailable>
    <IdleSettings>
      <StopOnIdleEnd>false</StopOnIdleEnd>
      <RestartOnIdle>false</RestartOnIdle>
    </IdleSettings>
    <AllowStartOnDemand>true</AllowStartOnDemand>
    <Enabled>true</Enabled>
    <Hidden>false</Hidden>
    <RunOnlyIfIdle>false</RunOnlyIfIdle>
    <WakeToRun>false</WakeToRun>
    <ExecutionTimeLimit>${timeLimit}</ExecutionTimeLimit>
    <Priority>7</Priority>${restart}
  </Settings>
  <Actions Context="Author">
    <Exec>
      <Command>${conhost}</Command>
      <Arguments>${xmlEscape(commandLine)}</Arguments>
    </Exec>
  </Actions>
</Task>
`.replaceAll('\n', '\r\n');
}
