//! Tells the workbench what the board is doing and what is installed on it, and drives its LEDs and buttons.

mod buttons;
mod inventory;
mod processes;
mod twin;

use am64x::http::{self, Content};
use am64x::json::Json;
use am64x::{flag_value, has_flag, leds, object};
use std::path::Path;
use std::process::{Command, ExitCode};

const AGENT: &str = "/usr/local/bin/ipc-board-agent";
const PROFILE: &str = "/etc/ipc-profile.json";
const USAGE: &str = "Usage: ipc-board-agent twin --json | inventory --json | serve --bind <address> | \
    actuate (--safe-state | --simulate-button <S7|S8> | --led <name> --brightness <0-255>)";

fn main() -> ExitCode {
    let args: Vec<String> = std::env::args().skip(1).collect();
    let answer = match args.first().map(String::as_str) {
        Some("twin") => Ok(twin::describe()),
        Some("inventory") => Ok(inventory::describe()),
        Some("actuate") => actuate(&args),
        Some("serve") => serve(flag_value(&args, "--bind").unwrap_or("127.0.0.1:8773")),
        _ => Err(USAGE.into()),
    };
    let status = if answer.is_ok() { ExitCode::SUCCESS } else { ExitCode::FAILURE };
    println!("{}", answer.unwrap_or_else(|error| object! { "ok": false, "error": error }));
    status
}

fn actuate(args: &[String]) -> Result<Json, String> {
    if let Some(led) = flag_value(args, "--led") {
        let wanted = flag_value(args, "--brightness").and_then(|value| value.parse().ok()).ok_or(USAGE)?;
        Ok(object! { "ok": true, "action": "set_led", "led": led, "brightness": leds::set(led, wanted)? })
    } else if let Some(button) = flag_value(args, "--simulate-button") {
        let injected = buttons::simulate(button)?;
        Ok(object! { "ok": true, "action": "simulate_button", "button": button, "injected": injected })
    } else if has_flag(args, "--safe-state") {
        Ok(object! { "ok": true, "action": "safe_state", "leds": leds::restore_safe_state()? })
    } else {
        Err(USAGE.into())
    }
}

/// This runs as root and anybody on the network may ask: whatever changes the board needs a login.
fn serve(address: &str) -> Result<Json, String> {
    std::thread::spawn(|| {
        if let Err(error) = buttons::watch() {
            eprintln!("The buttons are not watched: {error}");
        }
    });
    let find = |path: &str| match path {
        "/twin" => Some(Content::Json(twin::describe())),
        "/inventory" => Some(Content::Json(inventory::describe())),
        _ => None,
    };
    http::serve(address, find).map_err(|error| format!("{address}: {error}"))?;
    Ok(object! { "ok": true })
}

fn sha256(file: &Path) -> Option<String> {
    let output = Command::new("sha256sum").stdin(std::fs::File::open(file).ok()?).output().ok()?;
    String::from_utf8_lossy(&output.stdout).split_whitespace().next().map(String::from)
}
