//! The buttons S7 and S8. The daemon hears real presses and a command makes simulated ones, so both meet in a file.

use am64x::json::Json;
use am64x::{files, object};
use std::fs::{self, File, OpenOptions};
use std::io::{self, Read, Write};
use std::path::Path;
use std::time::{SystemTime, UNIX_EPOCH};

const BUTTONS: [&str; 2] = ["S7", "S8"];
const DEVICE: &str = "/dev/input/event0";
const KEYS: &str = "/sys/class/input/event0/device/capabilities/key";
const FOLDER: &str = "/var/lib/brenvik";
/// One event a line; the line's number is the event's.
const LOG: &str = "/var/lib/brenvik/button-events.log";
const SHOWN: usize = 32;
/// The daemon also hears a simulated press, within this time.
const ECHO_MS: f64 = 500.0;

/// What the device reads and writes: 16 bytes of time, then kind (2), code (2) and value (4).
type InputEvent = [u8; 24];
const KIND_SYNC: u16 = 0;
const KIND_KEY: u16 = 1;

pub fn describe() -> Json {
    object! { "event0_present": Path::new(DEVICE).exists(), "device_path": DEVICE, "recent_events": recent() }
}

/// Presses and releases a button. Answers whether the programs that read the device were told of it.
pub fn simulate(button: &str) -> Result<bool, String> {
    let place = BUTTONS.iter().position(|known| *known == button).ok_or(format!("There is no button '{button}'"))?;
    let code = key_codes().get(place).copied();
    for is_down in [true, false] {
        note(button, code, "simulated", is_down).map_err(|error| format!("{LOG}: {error}"))?;
    }
    Ok(code.map_or(false, |code| inject(code).is_ok()))
}

/// Notes real presses for as long as the device is there.
pub fn watch() -> io::Result<()> {
    let mut device = File::open(DEVICE)?;
    // What happened before this start is of no interest, and the file stays small.
    let _ = fs::remove_file(LOG);
    let codes = key_codes();
    let mut event: InputEvent = [0; 24];
    loop {
        device.read_exact(&mut event)?;
        let field = |at: usize| u16::from_le_bytes([event[at], event[at + 1]]);
        let (kind, code, value) = (field(16), field(18), field(20));
        let button = BUTTONS.iter().zip(&codes).find(|(_, known)| **known == code);
        // The value 2 is the repetition of a key that is held.
        if let (KIND_KEY, Some((button, _)), 0 | 1) = (kind, button, value) {
            if !was_just_simulated(button) {
                note(button, Some(code), "physical", value == 1)?;
            }
        }
    }
}

/// The keys that the device has, lowest first: the buttons in their order. The kernel lists them as a mask of bits.
fn key_codes() -> Vec<u16> {
    let mask = files::text(KEYS);
    let words = mask.split_whitespace().rev().map(|word| u64::from_str_radix(word, 16).unwrap_or(0));
    let bits = words.flat_map(|word| (0..64).map(move |bit| (word >> bit) & 1 == 1));
    bits.zip(0..).filter(|(is_set, _)| *is_set).map(|(_, code)| code).collect()
}

fn inject(code: u16) -> io::Result<()> {
    let mut device = OpenOptions::new().write(true).open(DEVICE)?;
    for fields in [[KIND_KEY, code, 1], [KIND_SYNC, 0, 0], [KIND_KEY, code, 0], [KIND_SYNC, 0, 0]] {
        let mut event: InputEvent = [0; 24];
        event[16..22].copy_from_slice(&fields.map(u16::to_le_bytes).concat());
        device.write_all(&event)?;
    }
    Ok(())
}

fn note(button: &str, code: Option<u16>, source: &str, is_down: bool) -> io::Result<()> {
    let event = object! {
        "button": button,
        "key_code": u64::from(code.unwrap_or(0)),
        "source": source,
        "state": if is_down { "pressed" } else { "released" },
        "time_ms": now_ms(),
    };
    fs::create_dir_all(FOLDER)?;
    OpenOptions::new().create(true).append(true).open(LOG)?.write_all(format!("{event}\n").as_bytes())
}

fn recent() -> Vec<Json> {
    let log = files::text(LOG);
    let older = log.lines().count().saturating_sub(SHOWN);
    let numbered = |(index, line): (usize, &str)| match Json::parse(line)? {
        Json::Object(members) => Some(Json::Object([vec![("seq".into(), (index + 1).into())], members].concat())),
        _ => None,
    };
    log.lines().enumerate().skip(older).filter_map(numbered).collect()
}

fn was_just_simulated(button: &str) -> bool {
    recent().iter().any(|event| {
        let is_new = matches!(event.get("time_ms"), Json::Number(time) if (now_ms() - time).abs() < ECHO_MS);
        is_new && event.get("source").text() == "simulated" && event.get("button").text() == button
    })
}

fn now_ms() -> f64 {
    SystemTime::now().duration_since(UNIX_EPOCH).unwrap_or_default().as_millis() as f64
}
