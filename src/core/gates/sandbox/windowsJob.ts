/*
 * Starts a gate through PowerShell, which compiles a small C# class and runs the gate in a job
 * object. The resolved command travels to it as JSON in an environment variable. The class creates
 * the gate suspended, assigns it to the job and only then resumes it, so that no child can start
 * before the job holds its parent. When the gate's first process ends, the job is terminated and
 * polled until it is empty, and the gate's exit code is passed on. `explain` then tells a failed
 * start from a gate that failed.
 */
import { isAbsolute, join } from 'node:path';
import { findOnPathWindows } from '../../../node/process/windowsPath';
import type { GateStart, Launch, LaunchEnd, StartFailure } from './launch';
import { resolveWindowsGateCommand } from './windowsCommand';

/**
 * Shared by both sides: the script prints it to standard error and `explain` searches for it. It
 * is pasted into a single-quoted PowerShell string and a double-quoted C# one, so it must hold
 * neither kind of quote, nor a `$` or a backslash that would change its meaning there.
 */
const WIN32_LAUNCH_ERROR_MARKER = '[KEST_LAUNCH_ERROR]';
/**
 * Also pasted into the script as its exit code. Two other codes are the script's own and do not
 * count as a failed start: 130 after an abort, and 125 when processes are left in the job after
 * five seconds or their number cannot be read.
 */
const LAUNCH_FAILED = 127;

/** Windows has no sandbox for gates. A job object at least sees to it that no process of a gate outlives it. */
export function windowsJobLaunch({ executable, argv, cwd, env }: GateStart): Launch {
  // A relative path starts from the gate's folder, not from this process's.
  const named = /[/\\]/.test(executable) && !isAbsolute(executable) ? join(cwd, executable) : executable;
  // Null instead of undefined keeps the key in the JSON. PowerShell hands a null to a C# string
  // parameter as an empty string, which `Run` turns back into null, so that CreateProcessW takes
  // the program from the command line.
  const { applicationName = null, commandLine } = resolveWindowsGateCommand(named, argv, env);
  // The payload goes through the environment, so the gate's command line needs no further quoting
  // for PowerShell. The script clears the variable before it starts the gate, which inherits the
  // script's environment and would otherwise see it. Standard input serves as the stop signal: a
  // thread waits for one byte or the end of input, then terminates the job. The gate itself is
  // given no input handle.
  return {
    program: findOnPathWindows('powershell.exe', env) ?? 'powershell.exe',
    args: [
      '-NoProfile',
      '-NonInteractive',
      '-ExecutionPolicy',
      'Bypass',
      '-EncodedCommand',
      WIN32_JOB_RUNNER_ENCODED,
    ],
    cwd,
    env: { ...env, KEST_JOB_PAYLOAD: JSON.stringify({ applicationName, commandLine, cwd }) },
    endsWithInput: true,
    explain,
  };
}

function explain({ exitCode, output }: LaunchEnd): StartFailure | undefined {
  // Both signs are needed, since a gate may itself exit with 127, as shells do for an unknown
  // command, and may print anything. Exit code 127 with just `make: cargo: not found` is thus an
  // ordinary failure of the gate.
  const failed = exitCode === LAUNCH_FAILED && output.includes(WIN32_LAUNCH_ERROR_MARKER);
  return failed ? { launchError: output.trim() } : undefined;
}

/** Its C# is that of the compiler which comes with Windows. Encoded, it must fit into a command line of 32,767. */
const WIN32_JOB_RUNNER_PS = `
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
$text = $env:KEST_JOB_PAYLOAD
$env:KEST_JOB_PAYLOAD = $null
if (-not $text) {
  [Console]::Error.WriteLine('${WIN32_LAUNCH_ERROR_MARKER} Missing Windows Job Object payload.')
  exit ${LAUNCH_FAILED}
}
$payload = ConvertFrom-Json $text
Add-Type -TypeDefinition @'
using System;
using System.Diagnostics;
using System.Runtime.InteropServices;
using System.Text;
using System.Threading;

public static class KestWin32Job {
  const uint SuspendedWithoutWindow = 0x08000004;
  const int UseStandardHandles = 0x100, KillOnJobClose = 0x2000;
  const int ProcessIdList = 3, ExtendedLimits = 9, MoreData = 234;

  [StructLayout(LayoutKind.Sequential)] public struct Startup {
    public int Size;
    public IntPtr Reserved, Desktop, Title;
    public int X, Y, Width, Height, Columns, Rows, Fill, Flags;
    public short Show, ExtraSize;
    public IntPtr Extra, Input, Output, Error;
  }
  [StructLayout(LayoutKind.Sequential)] public struct Started {
    public IntPtr Process, Thread;
    public int ProcessId, ThreadId;
  }

  [DllImport("kernel32", SetLastError = true)] static extern IntPtr CreateJobObjectW(IntPtr security, IntPtr name);
  [DllImport("kernel32")] static extern bool SetInformationJobObject(IntPtr job, int kind, int[] data, int size);
  [DllImport("kernel32", SetLastError = true)]
  static extern bool QueryInformationJobObject(IntPtr job, int kind, [Out] int[] data, int size, IntPtr written);
  [DllImport("kernel32", SetLastError = true)] static extern bool AssignProcessToJobObject(IntPtr job, IntPtr process);
  [DllImport("kernel32")] static extern bool TerminateJobObject(IntPtr job, int code);
  [DllImport("kernel32", SetLastError = true, CharSet = CharSet.Unicode)]
  static extern bool CreateProcessW(string application, StringBuilder line, IntPtr processSecurity,
    IntPtr threadSecurity, bool inherit, uint flags, IntPtr environment, string folder, ref Startup startup,
    out Started started);
  [DllImport("kernel32")] static extern bool TerminateProcess(IntPtr process, int code);
  [DllImport("kernel32")] static extern int ResumeThread(IntPtr thread);
  [DllImport("kernel32")] static extern int WaitForSingleObject(IntPtr handle, int milliseconds);
  [DllImport("kernel32")] static extern bool GetExitCodeProcess(IntPtr process, out int code);
  [DllImport("kernel32")] static extern IntPtr GetStdHandle(int which);
  [DllImport("kernel32")] static extern bool SetHandleInformation(IntPtr handle, int mask, int flags);
  [DllImport("kernel32")] static extern bool CloseHandle(IntPtr handle);

  static volatile bool aborted;

  public static int Run(string application, string line, string folder) {
    IntPtr job = CreateJobObjectW(IntPtr.Zero, IntPtr.Zero);
    if (job == IntPtr.Zero) return Fail("CreateJobObjectW failed: Win32 error " + Marshal.GetLastWin32Error());
    try {
      // The flags follow two 64-bit times; the record's size depends on that of a pointer.
      int[] limits = new int[IntPtr.Size == 8 ? 36 : 28];
      limits[4] = KillOnJobClose;
      SetInformationJobObject(job, ExtendedLimits, limits, limits.Length * 4);
      return RunInJob(job, String.IsNullOrEmpty(application) ? null : application, line, folder);
    } finally {
      CloseHandle(job);
    }
  }

  static int RunInJob(IntPtr job, string application, string line, string folder) {
    Startup startup = new Startup();
    startup.Size = Marshal.SizeOf(typeof(Startup));
    startup.Flags = UseStandardHandles;
    startup.Output = Inheritable(GetStdHandle(-11));
    startup.Error = Inheritable(GetStdHandle(-12));
    Started gate;
    if (!CreateProcessW(application, new StringBuilder(line), IntPtr.Zero, IntPtr.Zero, true,
        SuspendedWithoutWindow, IntPtr.Zero, folder, ref startup, out gate)) {
      return Fail("Failed to launch process (Win32 error " + Marshal.GetLastWin32Error() + "): " + line);
    }
    if (!AssignProcessToJobObject(job, gate.Process)) {
      int error = Marshal.GetLastWin32Error();
      TerminateProcess(gate.Process, 1);
      return Fail("AssignProcessToJobObject failed: Win32 error " + error);
    }
    Thread watcher = new Thread(() => {
      try { Console.OpenStandardInput().ReadByte(); } catch (Exception) { }
      aborted = true;
      TerminateJobObject(job, 1);
    });
    watcher.IsBackground = true;
    watcher.Start();

    ResumeThread(gate.Thread);
    WaitForSingleObject(gate.Process, -1);
    int code;
    if (!GetExitCodeProcess(gate.Process, out code)) code = 1;
    CloseHandle(gate.Thread);
    CloseHandle(gate.Process);

    int survivors = Empty(job);
    if (survivors == 0) return aborted ? 130 : code;
    Console.Error.WriteLine(
      "[KEST_JOB_TEARDOWN_ERROR] Windows Job Object still has " + survivors + " surviving process(es).");
    return 125;
  }

  static IntPtr Inheritable(IntPtr handle) {
    SetHandleInformation(handle, 1, 1);
    return handle;
  }

  static int Empty(IntPtr job) {
    Stopwatch clock = Stopwatch.StartNew();
    int[] list = new int[1024];
    while (true) {
      TerminateJobObject(job, 1);
      bool known = QueryInformationJobObject(job, ProcessIdList, list, list.Length * 4, IntPtr.Zero)
        || Marshal.GetLastWin32Error() == MoreData;
      int count = known ? list[0] : -1;
      if (count == 0 || clock.ElapsedMilliseconds >= 5000) return count;
      Thread.Sleep(40);
    }
  }

  static int Fail(string why) {
    Console.Error.WriteLine("${WIN32_LAUNCH_ERROR_MARKER} " + why);
    return ${LAUNCH_FAILED};
  }
}
'@
exit ([KestWin32Job]::Run($payload.applicationName, $payload.commandLine, $payload.cwd))
`;

/**
 * `-EncodedCommand` takes base64 of UTF-16LE text. Each ASCII character of the script becomes two
 * bytes, and every three bytes four characters: 12,000 characters give 24,000 bytes and 32,000 of
 * base64, which leaves little for the program and its switches. Comments and indentation in the
 * script count too. The value is made once, when the module loads, and `windowsJobLaunch` can be
 * called only after that.
 */
const WIN32_JOB_RUNNER_ENCODED = Buffer.from(WIN32_JOB_RUNNER_PS, 'utf16le').toString('base64');
