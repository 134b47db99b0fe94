//! The board's live state.

use crate::{buttons, sha256, AGENT, PROFILE};
use am64x::files::{entries, name, number, text};
use am64x::json::Json;
use am64x::{leds, object, system};
use std::path::Path;

pub fn describe() -> Json {
    let cores = each("/sys/class/remoteproc", core);
    let running_cores = cores.iter().filter(|core| core.get("running") == &Json::Bool(true)).count();
    object! {
        "ok": true,
        "sha256": sha256(Path::new(AGENT)),
        "profile": Json::parse(&text(PROFILE)).unwrap_or(object! {}),
        "system": system::describe(),
        "live": object! {
            "leds": leds::all(),
            "thermal_zones": each("/sys/class/thermal", thermal_zone),
            "interfaces": each("/sys/class/net", interface),
            "i2c_devices": each("/sys/bus/i2c/devices", i2c_device),
            "remoteprocs": cores,
            "remoteproc_running_count": running_cores,
            "buttons": buttons::describe(),
        },
    }
}

fn each(folder: &str, describe: fn(&Path) -> Option<Json>) -> Vec<Json> {
    entries(folder).iter().filter_map(|device| describe(device)).collect()
}

fn core(device: &Path) -> Option<Json> {
    let state = text(device.join("state"));
    Some(object! {
        "id": name(device),
        "name": text(device.join("name")),
        "firmware": text(device.join("firmware")),
        "state": state.as_str(),
        // A core that the bootloader has started is only attached to.
        "running": state == "running" || state == "attached",
    })
}

fn thermal_zone(device: &Path) -> Option<Json> {
    let millidegrees = number(device.join("temp"))?;
    Some(object! { "id": name(device), "type": text(device.join("type")), "celsius": millidegrees as f64 / 1000.0 })
}

fn interface(device: &Path) -> Option<Json> {
    let kind = match number(device.join("type")) {
        Some(1) => "ethernet",
        Some(280) => "can",
        Some(772) => return None, // The loopback is no hardware.
        _ => "other",
    };
    let state = text(device.join("operstate"));
    let packets = |counter| number(device.join("statistics").join(counter)).unwrap_or(0);
    device.is_dir().then(|| {
        object! {
            "name": name(device),
            "kind": kind,
            "up": state == "up",
            "operstate": state,
            "rx_packets": packets("rx_packets"),
            "tx_packets": packets("tx_packets"),
        }
    })
}

fn i2c_device(device: &Path) -> Option<Json> {
    let is_bus = name(device).starts_with("i2c-");
    (!is_bus).then(|| {
        object! {
            "id": name(device),
            "name": text(device.join("name")),
            "driver": device.join("driver").read_link().map(|driver| name(&driver)).unwrap_or_default(),
            "has_eeprom": device.join("eeprom").exists(),
        }
    })
}
