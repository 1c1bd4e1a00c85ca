import { KEYRING_APPLICATION } from '#shared/brand.ts';

/** The scripts that reach the Windows Credential Manager, and what they read and answer. */

export interface CredentialRequest {
  action: 'write' | 'read' | 'delete' | 'list';
  /** The credential's name; for "list" a filter, such as "Drumel*" */
  target: string;
  /** The secret's bytes, in Base64 */
  payload?: string | null;
  userName?: string | null;
}

/** How a request ended. The one-shot script ends with it, unless it failed in a way of its own. */
export const CREDENTIAL_STATUS = {
  done: 0,
  notWritten: 2,
  notFound: 3,
  unknownAction: 4,
  /** Only in a script that answers many requests */
  failed: 5,
  notRead: 6,
  notDeleted: 7,
  notListed: 8,
} as const;

const STATUS = CREDENTIAL_STATUS;

/** Declares the system's calls, and the one operation that both scripts run. */
export const CREDMAN_API = `
$ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false
Add-Type -TypeDefinition @'
using System;
using System.Collections.Generic;
using System.Runtime.InteropServices;
using System.Text;

public static class CredentialManager {
  const uint Generic = 1;
  const uint LocalMachine = 2;
  const int NoSuchElement = 1168;

  [StructLayout(LayoutKind.Sequential, CharSet = CharSet.Unicode)]
  struct Credential {
    public uint Flags;
    public uint Type;
    public string TargetName;
    public string Comment;
    public System.Runtime.InteropServices.ComTypes.FILETIME LastWritten;
    public uint BlobSize;
    public IntPtr Blob;
    public uint Persist;
    public uint AttributeCount;
    public IntPtr Attributes;
    public string TargetAlias;
    public string UserName;
  }

  [DllImport("advapi32.dll", CharSet = CharSet.Unicode, ExactSpelling = true, SetLastError = true)]
  static extern bool CredWriteW(ref Credential credential, uint flags);
  [DllImport("advapi32.dll", CharSet = CharSet.Unicode, ExactSpelling = true, SetLastError = true)]
  static extern bool CredReadW(string target, uint type, uint flags, out IntPtr credential);
  [DllImport("advapi32.dll", CharSet = CharSet.Unicode, ExactSpelling = true, SetLastError = true)]
  static extern bool CredDeleteW(string target, uint type, uint flags);
  [DllImport("advapi32.dll", CharSet = CharSet.Unicode, ExactSpelling = true, SetLastError = true)]
  static extern bool CredEnumerateW(string filter, uint flags, out uint count, out IntPtr credentials);
  [DllImport("advapi32.dll", ExactSpelling = true)]
  static extern void CredFree(IntPtr buffer);

  public static int Run(string action, string target, string payload, string userName, out string output) {
    output = "";
    switch (action) {
      case "write": return Write(target, Convert.FromBase64String(payload), userName);
      case "read": return Read(target, out output);
      case "delete": return CredDeleteW(target, Generic, 0) ? ${STATUS.done} : Failure(${STATUS.notFound}, ${STATUS.notDeleted}, out output);
      case "list": return List(target, out output);
      default: return ${STATUS.unknownAction};
    }
  }

  static int Write(string target, byte[] secret, string userName) {
    IntPtr blob = Marshal.AllocHGlobal(Math.Max(secret.Length, 1));
    try {
      Marshal.Copy(secret, 0, blob, secret.Length);
      Credential credential = new Credential();
      credential.Type = Generic;
      credential.TargetName = target;
      credential.BlobSize = (uint) secret.Length;
      credential.Blob = blob;
      credential.Persist = LocalMachine;
      credential.UserName = userName;
      return CredWriteW(ref credential, 0) ? ${STATUS.done} : ${STATUS.notWritten};
    } finally {
      Marshal.FreeHGlobal(blob);
    }
  }

  static int Read(string target, out string output) {
    IntPtr found;
    if (!CredReadW(target, Generic, 0, out found)) return Failure(${STATUS.done}, ${STATUS.notRead}, out output);
    try {
      Credential credential = (Credential) Marshal.PtrToStructure(found, typeof(Credential));
      byte[] secret = new byte[credential.BlobSize];
      if (secret.Length > 0) Marshal.Copy(credential.Blob, secret, 0, secret.Length);
      output = Convert.ToBase64String(secret);
      return ${STATUS.done};
    } finally {
      CredFree(found);
    }
  }

  static int List(string filter, out string output) {
    uint count;
    IntPtr found;
    if (!CredEnumerateW(filter, 0, out count, out found)) return Failure(${STATUS.done}, ${STATUS.notListed}, out output);
    try {
      List<string> names = new List<string>();
      for (int index = 0; index < count; index++) {
        IntPtr each = Marshal.ReadIntPtr(found, index * IntPtr.Size);
        Credential credential = (Credential) Marshal.PtrToStructure(each, typeof(Credential));
        if (credential.Type == Generic && credential.TargetName != null) names.Add(credential.TargetName);
      }
      output = Convert.ToBase64String(Encoding.UTF8.GetBytes(string.Join("\\n", names)));
      return ${STATUS.done};
    } finally {
      CredFree(found);
    }
  }

  static int Failure(int whenMissing, int otherwise, out string output) {
    int error = Marshal.GetLastWin32Error();
    output = error == NoSuchElement ? "" : error.ToString();
    return error == NoSuchElement ? whenMissing : otherwise;
  }
}
'@

function Invoke-Request($request, [ref] $output) {
  $userName = if ($null -eq $request.userName) { '${KEYRING_APPLICATION}' } else { $request.userName }
  [CredentialManager]::Run($request.action, $request.target, $request.payload, $userName, $output)
}
`;

/** Answers one request, which is all of its input, and ends with its status. */
export const CREDENTIAL_SCRIPT = `${CREDMAN_API}
$output = ''
$code = Invoke-Request ([Console]::In.ReadToEnd() | ConvertFrom-Json) ([ref] $output)
[Console]::Out.Write($output)
exit $code
`;

/** Answers a request a line, each with a line of its own, until its input ends. */
export const CREDENTIAL_LINES_SCRIPT = `${CREDMAN_API}
while ($null -ne ($line = [Console]::In.ReadLine())) {
  $output = ''
  try {
    $code = Invoke-Request (ConvertFrom-Json $line) ([ref] $output)
  } catch {
    $code = ${STATUS.failed}
    $output = ''
  }
  [Console]::Out.WriteLine((ConvertTo-Json -Compress @{ code = $code; stdout = $output }))
  [Console]::Out.Flush()
}
`;
