//! What runs on the board.

use am64x::files;
use std::path::Path;

pub struct Process {
    pub pid: u64,
    /// The service of systemd that it belongs to.
    pub unit: Option<String>,
    /// Its program file, and the first two words of its command line: a script stands after its interpreter.
    programs: Vec<String>,
    /// The application with which the workbench has started it, or the process that it comes from.
    mark: Option<String>,
}

/// All of them, oldest number first.
pub fn all() -> Vec<Process> {
    let mut processes: Vec<_> = files::entries("/proc").iter().filter_map(|folder| read(folder)).collect();
    processes.sort_by_key(|process| process.pid);
    processes
}

pub fn pid_of(processes: &[Process], program: &str) -> Option<u64> {
    let runs_it = |process: &&Process| !program.is_empty() && process.programs.iter().any(|path| path == program);
    processes.iter().find(runs_it).map(|process| process.pid)
}

/// The workbench's own applications may run another program, or have left everything to their offspring. `unit` is
/// empty unless systemd starts the application.
pub fn pid_of_application(processes: &[Process], id: &str, program: &str, unit: &str) -> Option<u64> {
    let mark = format!("{id}:{program}:");
    let first = |is_it: &dyn Fn(&Process) -> bool| processes.iter().find(|one| is_it(one)).map(|one| one.pid);
    first(&|one| !unit.is_empty() && one.unit.as_deref() == Some(unit))
        .or_else(|| pid_of(processes, program))
        .or_else(|| first(&|one| one.mark.as_ref() == Some(&mark)))
        .or_else(|| recorded_pid(id, &mark))
}

/// The process that the workbench has started, while it lives: a number alone may be another's by now.
fn recorded_pid(id: &str, mark: &str) -> Option<u64> {
    let record = files::text(format!("/var/lib/brenvik/{id}.pid.life"));
    let pid = record.split(' ').nth(1)?;
    let stat = files::text(format!("/proc/{pid}/stat"));
    let start = stat.rsplit(") ").next()?.split(' ').nth(19)?;
    let boot = files::text("/proc/sys/kernel/random/boot_id");
    (record == format!("{boot} {pid} {start} {mark}")).then(|| pid.parse().ok())?
}

fn read(folder: &Path) -> Option<Process> {
    let pid = files::name(folder).parse().ok()?;
    let file = folder.join("exe").read_link().unwrap_or_default();
    let mut programs = vec![file.to_string_lossy().trim_end_matches(" (deleted)").to_string()];
    programs.extend(files::text(folder.join("cmdline")).split('\0').take(2).map(String::from));
    let groups = files::text(folder.join("cgroup"));
    let mut names = groups.lines().filter_map(|line| line.split_once("/system.slice/")?.1.rsplit('/').next());
    let unit = names.find(|name| name.ends_with(".service")).map(String::from);
    let environment = files::text(folder.join("environ"));
    let mark = environment.split('\0').find_map(|variable| variable.strip_prefix("KEST_APP=")).map(String::from);
    Some(Process { pid, unit, programs, mark })
}
