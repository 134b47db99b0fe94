//! A small service with two faces: the board's state on the command line, and as a page in a browser.

use am64x::http::{self, Content};
use am64x::json::Json;
use am64x::{flag_value, has_flag, leds, object, system};
use std::process::ExitCode;

fn main() -> ExitCode {
    let args: Vec<String> = std::env::args().skip(1).collect();
    match run(&args) {
        Ok(()) => ExitCode::SUCCESS,
        Err(error) => {
            eprintln!("{error}");
            ExitCode::FAILURE
        }
    }
}

fn run(args: &[String]) -> Result<(), String> {
    if has_flag(args, "--restore-leds") {
        println!("RESTORED_LEDS={}", leds::restore_safe_state()?);
    } else if let Some(address) = flag_value(args, "--bind") {
        http::serve(address, find).map_err(|error| format!("{address}: {error}"))?;
    } else {
        println!("{}", state());
    }
    Ok(())
}

fn find(path: &str) -> Option<Content> {
    match path {
        "/" => Some(Content::Page(include_str!("page.html"))),
        "/api/settings" => Some(Content::Json(state())),
        _ => None,
    }
}

fn state() -> Json {
    object! { "ok": true, "system": system::describe(), "leds": leds::all() }
}
