//! What is installed on the board, by who has put it there.

use crate::processes::{self, pid_of, pid_of_application, Process};
use crate::{sha256, AGENT, PROFILE};
use am64x::json::Json;
use am64x::{files, object};
use std::collections::{BTreeMap, HashSet};
use std::os::unix::fs::PermissionsExt;
use std::path::{Path, PathBuf};

const REGISTRY: &str = "/var/lib/brenvik/registry.json";
const PACKAGE_LISTS: [&str; 2] = ["/var/lib/opkg/info", "/usr/lib/opkg/info"];
/// Where people put programs by hand. These folders and the ones directly in them are searched.
const PROGRAM_FOLDERS: [&str; 6] = ["/usr/local/bin", "/usr/local/sbin", "/opt", "/home/root", "/root", "/tmp/brenvik"];
/// What the workbench adds to the factory's system.
const PATCHES: [(&str, &str); 6] = [
    ("Board profile", PROFILE),
    ("Board pictures", "/usr/share/ipc-profile"),
    ("Board information", "/usr/local/bin/ipc-board-info"),
    ("Board agent", AGENT),
    ("Boot image backups", "/boot/.ipc-backup"),
    ("Language checks", "/tmp/brenvik/multilang"),
];

pub fn describe() -> Json {
    let processes = processes::all();
    let registry = Json::parse(&files::text(REGISTRY)).unwrap_or(Json::Null);
    let applications = registry.get("applications").items();
    let (package_count, factory_files) = factory_packages();
    let is_known = |path: &Path| {
        factory_files.contains(path)
            || PATCHES.iter().any(|(_, patch)| path.starts_with(patch))
            || applications.iter().any(|app| path == Path::new(app.get("target_bin_path").text()))
    };
    let strangers: Vec<_> = programs().into_iter().filter(|path| !is_known(path)).collect();
    object! {
        "ok": true,
        "summary": object! {
            "opkg_factory_file_count": factory_files.len(),
            "opkg_package_count": package_count,
            "managed_app_count": applications.len(),
            "unmanaged_external_count": strangers.len(),
        },
        "categories": object! {
            "bsp_native": object! { "active_services": factory_services(&processes, applications) },
            "system_patches": patches(),
            "managed_apps": applications.iter().map(|app| managed(app, &processes)).collect::<Vec<_>>(),
            "unmanaged_external": strangers.iter().map(|path| unmanaged(path, &processes)).collect::<Vec<_>>(),
        },
    }
}

/// How many there are, and all their files. A line of a list may go on after a tab, with the file's mode.
fn factory_packages() -> (usize, HashSet<PathBuf>) {
    let lists = PACKAGE_LISTS.iter().flat_map(files::entries).filter(|path| files::name(path).ends_with(".list"));
    let lists: Vec<_> = lists.map(files::text).collect();
    let paths = lists.iter().flat_map(|list| list.lines()).filter_map(|line| line.split('\t').next());
    (lists.len(), paths.map(PathBuf::from).collect())
}

fn programs() -> Vec<PathBuf> {
    let is_visible = |path: &PathBuf| !files::name(path).starts_with('.');
    let with_content = |path: PathBuf| if path.is_dir() { files::entries(path) } else { vec![path] };
    let entries = PROGRAM_FOLDERS.iter().flat_map(files::entries).filter(is_visible);
    entries.flat_map(with_content).filter(is_visible).filter(|path| is_program(path)).collect()
}

/// The copies that a deploy keeps beside a program are no programs of their own.
fn is_program(path: &Path) -> bool {
    let is_copy = [".prev", ".staging"].iter().any(|end| files::name(path).ends_with(end));
    !is_copy && path.symlink_metadata().map_or(false, |file| file.is_file() && file.permissions().mode() & 0o111 != 0)
}

fn factory_services(processes: &[Process], applications: &[Json]) -> Vec<Json> {
    let mut first_pids = BTreeMap::new();
    for process in processes {
        if let Some(unit) = &process.unit {
            first_pids.entry(unit.as_str()).or_insert(process.pid);
        }
    }
    first_pids.retain(|unit, _| applications.iter().all(|app| app.get("systemd_unit").text() != *unit));
    first_pids.into_iter().map(|(unit, pid)| object! { "unit": unit, "running": true, "pid": pid }).collect()
}

fn patches() -> Vec<Json> {
    let present = PATCHES.into_iter().filter(|(_, path)| Path::new(path).exists());
    present.map(|(component, path)| object! { "component": component, "path": path }).collect()
}

/// Without its arguments, which may hold secrets: the inventory can be read over the network.
fn managed(app: &Json, processes: &[Process]) -> Json {
    let program = app.get("target_bin_path").text();
    let path = Path::new(program);
    let pid = pid_of_application(processes, app.get("id").text(), program, app.get("systemd_unit").text());
    object! {
        "id": app.get("id").clone(),
        "name": app.get("name").clone(),
        "lang": app.get("lang").clone(),
        "mode": app.get("mode").clone(),
        "target_bin_path": program,
        "exists_on_board": path.is_file(),
        "live_sha256": path.is_file().then(|| sha256(path)),
        "size_bytes": size(path),
        "running": pid.is_some(),
        "pid": pid,
        "systemd_unit": app.get("systemd_unit").clone(),
        "rollback_available": path.with_file_name(format!(".{}.prev", files::name(path))).is_file(),
    }
}

fn unmanaged(path: &Path, processes: &[Process]) -> Json {
    let pid = pid_of(processes, &path.to_string_lossy());
    object! { "name": files::name(path), "path": path, "size_bytes": size(path), "running": pid.is_some(), "pid": pid }
}

fn size(path: &Path) -> u64 {
    path.metadata().map_or(0, |file| file.len())
}
