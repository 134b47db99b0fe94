//! The LED class devices.

use crate::json::Json;
use crate::{files, object};
use std::fs::OpenOptions;
use std::io::Write;
use std::path::Path;

const FOLDER: &str = "/sys/class/leds";
const SAFE_STATE: [(&str, u8); 5] =
    [("rgb-red", 0), ("rgb-green", 0), ("rgb-blue", 0), ("user-led0", 255), ("user-led1", 255)];
const COLORS: [(&str, &str); 3] = [("rgb-red", "#e5484d"), ("rgb-green", "#30a46c"), ("rgb-blue", "#0090ff")];

pub fn all() -> Vec<Json> {
    files::entries(FOLDER).iter().map(|led| describe(led)).collect()
}

fn describe(led: &Path) -> Json {
    let name = files::name(led);
    let brightness = files::number(led.join("brightness")).unwrap_or(0);
    object! {
        "name": name.as_str(),
        "path": led,
        "brightness": brightness,
        "max": files::number(led.join("max_brightness")).unwrap_or(255),
        "active": brightness > 0,
        "color": COLORS.iter().find(|(known, _)| *known == name).map(|(_, color)| *color),
    }
}

/// Answers the brightness that the LED has afterwards: one that knows only on and off has 1 for any other.
pub fn set(name: &str, brightness: u8) -> Result<i64, String> {
    if name.contains('/') || ["", ".", ".."].contains(&name) {
        return Err(format!("'{name}' is not the name of an LED"));
    }
    let path = Path::new(FOLDER).join(name).join("brightness");
    let file = OpenOptions::new().write(true).truncate(true).open(&path);
    file.and_then(|mut file| file.write_all(format!("{brightness}\n").as_bytes()))
        .map_err(|error| format!("{}: {error}", path.display()))?;
    files::number(&path).ok_or_else(|| format!("{} cannot be read back", path.display()))
}

/// Every LED is set, also after one has failed. Answers what they read afterwards, such as "0 0 0 255 255".
pub fn restore_safe_state() -> Result<String, String> {
    let results = SAFE_STATE.map(|(name, brightness)| set(name, brightness).map(|read| read.to_string()));
    Ok(results.into_iter().collect::<Result<Vec<_>, _>>()?.join(" "))
}
