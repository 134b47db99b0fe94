//! First program for the board: reads a few facts, shows a colour on the RGB LED, puts the LEDs back and reports.
//! `--restore-leds` only puts the LEDs back.

use std::{env, fs, path::Path, thread, time::Duration};

/// The RGB LED comes first, then the two user LEDs.
const LEDS: [&str; 5] = ["rgb-red", "rgb-green", "rgb-blue", "user-led0", "user-led1"];
const ORANGE: [u8; 3] = [255, 80, 0];
const SAFE_STATE: [u8; 5] = [0, 0, 0, 255, 255];

fn main() {
    if env::args()
        .skip(1)
        .any(|argument| argument == "--restore-leds")
    {
        println!("RESTORED_LEDS={}", set_leds(&SAFE_STATE));
        return;
    }

    let model = read("/proc/device-tree/model", "simulated-host");
    let hostname = read("/proc/sys/kernel/hostname", "unknown");
    let kernel = read("/proc/sys/kernel/osrelease", "unknown");
    let m4f_core = read("/sys/class/remoteproc/remoteproc0/name", "unknown");
    let m4f_state = read("/sys/class/remoteproc/remoteproc0/state", "unknown");
    let eth2 = read("/sys/class/net/eth2/operstate", "unknown");
    let can0 = read("/sys/class/net/can0/operstate", "unknown");
    let load = read("/proc/loadavg", "0.00");
    let load = load.split(' ').next().unwrap_or_default();
    let cores = (0..20)
        .filter(|core| Path::new(&format!("/sys/class/remoteproc/remoteproc{core}/name")).exists())
        .count();

    let active = set_leds(&ORANGE);
    thread::sleep(Duration::from_millis(120));
    let restored = set_leds(&SAFE_STATE);

    println!(
        "Hello from phyBOARD-AM64x [Rust static musl]! Model={model} Kernel={kernel} \
         M4F={m4f_core}({m4f_state}) ETH2={eth2} CAN0={can0} RGB_Active='{active}' Safe_Restored='{restored}'"
    );
    let members = [
        ("lang", json("rust")),
        ("arch", json("aarch64")),
        ("linkage", json("static-musl")),
        ("model", json(&model)),
        ("hostname", json(&hostname)),
        ("kernel", json(&kernel)),
        ("m4f_core", json(&m4f_core)),
        ("m4f_state", json(&m4f_state)),
        ("loadavg_1m", json(load)),
        ("eth2", json(&eth2)),
        ("can0", json(&can0)),
        ("remoteproc_count", cores.to_string()),
        ("led_target", json(&joined(&ORANGE))),
        ("led_active_readback", json(&active)),
        (
            "led_write_verified",
            (active == joined(&ORANGE)).to_string(),
        ),
        ("led_restored_readback", json(&restored)),
        (
            "safe_state_restored",
            (restored == joined(&SAFE_STATE)).to_string(),
        ),
    ];
    let members = members.map(|(name, value)| format!("\"{name}\":{value}"));
    println!("IPC_LANG_VERIFY_JSON={{{}}}", members.join(","));
}

fn read(path: &str, fallback: &str) -> String {
    match fs::read(path) {
        Ok(bytes) => String::from_utf8_lossy(&bytes)
            .trim_matches(|letter: char| letter == '\0' || letter.is_whitespace())
            .to_string(),
        Err(_) => fallback.to_string(),
    }
}

/// Sets as many LEDs as values are given and answers what the board then holds.
fn set_leds(values: &[u8]) -> String {
    let files: Vec<String> = LEDS
        .iter()
        .take(values.len())
        .map(|led| format!("/sys/class/leds/{led}/brightness"))
        .collect();
    for (file, value) in files.iter().zip(values) {
        // A LED that is not there shows in what is read back.
        let _ = fs::write(file, value.to_string());
    }
    let held: Vec<String> = files.iter().map(|file| read(file, "0")).collect();
    held.join(" ")
}

fn joined(values: &[u8]) -> String {
    values
        .iter()
        .map(u8::to_string)
        .collect::<Vec<_>>()
        .join(" ")
}

fn json(text: &str) -> String {
    let mut quoted = String::from("\"");
    for letter in text.chars() {
        match letter {
            '"' | '\\' => quoted.extend(['\\', letter]),
            '\0'..='\x1f' => quoted.push_str(&format!("\\u{:04x}", letter as u32)),
            _ => quoted.push(letter),
        }
    }
    quoted + "\""
}
