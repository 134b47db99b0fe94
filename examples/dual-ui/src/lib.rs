//! What both programs need of the board.

pub mod files;
pub mod http;
pub mod json;
pub mod leds;
pub mod system;

/// The word after a flag of the command line.
pub fn flag_value<'a>(args: &'a [String], flag: &str) -> Option<&'a str> {
    let place = args.iter().position(|word| word == flag)?;
    args.get(place + 1).map(String::as_str)
}

pub fn has_flag(args: &[String], flag: &str) -> bool {
    args.iter().any(|word| word == flag)
}
