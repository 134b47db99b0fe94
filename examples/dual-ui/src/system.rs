//! Who the board is, and how busy.

use crate::json::Json;
use crate::{files, object};

pub fn describe() -> Json {
    let memory = files::text("/proc/meminfo");
    let kib = |label| memory.lines().find_map(|line| first_word(line.strip_prefix(label)?).parse::<u64>().ok());
    object! {
        "hostname": files::text("/proc/sys/kernel/hostname"),
        "kernel": files::text("/proc/sys/kernel/osrelease"),
        "model": files::text("/proc/device-tree/model"),
        "uptime_s": first_word(&files::text("/proc/uptime")).parse::<f64>().ok(),
        "load_1m": first_word(&files::text("/proc/loadavg")),
        "mem_total_kib": kib("MemTotal:"),
        "mem_available_kib": kib("MemAvailable:"),
    }
}

fn first_word(text: &str) -> &str {
    text.split_whitespace().next().unwrap_or("")
}
