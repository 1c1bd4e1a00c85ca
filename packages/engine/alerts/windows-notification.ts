/** The script that shows a Windows notification, and what it reads and answers, each as one JSON object. */

export interface WindowsNotificationRequest {
  /** The application's id, under which the notification should appear. */
  appId?: string;
  /** The file name of the application's shortcut in the Start menu. */
  shortcut?: string;
  /** Only tells whether notifications are allowed. */
  probe?: boolean;
  title: string;
  body: string;
}

export interface WindowsNotificationAnswer {
  /** Whose name the notification goes out under: the script host's, or the application's own. */
  app: 'powershell' | 'own';
  /** The system's setting, such as "Enabled"; empty when it can't be read. */
  setting: string;
  /** The setting once the notification was shown. */
  after: string;
  error: string;
}

/** How the script ends. Without an answer, it failed in a way of its own. */
export const WINDOWS_NOTIFICATION_EXIT = { done: 0, failed: 1, turnedOff: 3 } as const;

/** An identity that every Windows system knows. */
export const POWERSHELL_AUMID =
  '{1AC14E77-02E7-4E5D-B744-2EB1AE5198B7}\\WindowsPowerShell\\v1.0\\powershell.exe';

export const WINDOWS_NOTIFICATION_SCRIPT = `
$ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false
$request = [Console]::In.ReadToEnd() | ConvertFrom-Json
$answer = [ordered]@{ app = 'powershell'; setting = ''; after = ''; error = '' }

function Complete-Request([int] $status) {
  [Console]::Out.Write((ConvertTo-Json -Compress $answer))
  exit $status
}

function Test-KnownApp([string] $id, [string] $shortcut) {
  foreach ($root in 'HKCU:', 'HKLM:') {
    if (Test-Path -LiteralPath "$root\\Software\\Classes\\AppUserModelId\\$id") { return $true }
  }
  if (-not $shortcut) { return $false }
  try {
    $shell = New-Object -ComObject Shell.Application
    foreach ($menu in 'Programs', 'CommonPrograms') {
      $folder = $shell.Namespace([Environment]::GetFolderPath($menu))
      $item = if ($folder) { $folder.ParseName($shortcut) }
      if ($item -and $item.ExtendedProperty('System.AppUserModel.ID') -eq $id) { return $true }
    }
  } catch { }
  return $false
}

try {
  $manager = [Windows.UI.Notifications.ToastNotificationManager, Windows.UI.Notifications, ContentType = WindowsRuntime]
  $null = [Windows.UI.Notifications.ToastNotification, Windows.UI.Notifications, ContentType = WindowsRuntime]
  $null = [Windows.Data.Xml.Dom.XmlDocument, Windows.Data.Xml.Dom.XmlDocument, ContentType = WindowsRuntime]
} catch {
  $answer.error = $_.Exception.Message
  Complete-Request ${WINDOWS_NOTIFICATION_EXIT.failed}
}

$identity = '${POWERSHELL_AUMID}'
if ($request.appId -and (Test-KnownApp $request.appId $request.shortcut)) {
  $identity = $request.appId
  $answer.app = 'own'
}
$notifier = $manager::CreateToastNotifier($identity)
try { $answer.setting = [string] $notifier.Setting } catch { $answer.error = $_.Exception.Message }
if ($request.probe) { Complete-Request ${WINDOWS_NOTIFICATION_EXIT.done} }
if ($answer.setting -and $answer.setting -ne 'Enabled') { Complete-Request ${WINDOWS_NOTIFICATION_EXIT.turnedOff} }

$content = $manager::GetTemplateContent([Windows.UI.Notifications.ToastTemplateType]::ToastText02)
$texts = $content.GetElementsByTagName('text')
$null = $texts.Item(0).AppendChild($content.CreateTextNode([string] $request.title))
$null = $texts.Item(1).AppendChild($content.CreateTextNode([string] $request.body))
try {
  $notifier.Show([Windows.UI.Notifications.ToastNotification]::new($content))
} catch {
  $answer.error = $_.Exception.Message
  Complete-Request ${WINDOWS_NOTIFICATION_EXIT.failed}
}
try { $answer.after = [string] $notifier.Setting } catch { }
Complete-Request ${WINDOWS_NOTIFICATION_EXIT.done}
`;
